import type { Right } from '@velmora/contract/rights'
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { commission } from '../../staff/schema'
import { exampleShop } from '../testing'

const { shop, db, S, A } = await exampleShop()

test.each<[string, Right[], object, string]>([
  ['typed by somebody who may', ['consume', 'mCommission'], { money: '30', typed: 1 }, '30.00'],
  ['typed down to nothing', ['consume', 'mCommission'], { money: '0', typed: 1 }, '0.00'],
  ['emptied by hand', ['consume', 'mCommission'], { money: '', typed: 1 }, '0.00'],
  ['typed by somebody who may not', ['consume'], { money: '30', typed: 1 }, '10.00'],
  ['said by a preview that is out of date', ['consume', 'mCommission'], { money: '30', typed: 0 }, '10.00'],
  ['sent by a phone that does not say which', ['consume', 'mCommission'], { money: '30' }, '30.00'],
])('a commission %s', async (_, rights, sent, booked) => {
  const cashier = await shop.operator(...rights)
  const staff_arr = JSON.stringify([{ product_id: S, staff_id: A, ...sent }])
  const { id } = await cashier.call('/users/record/consume/fast', { products: JSON.stringify([{ id: S, number: 1 }]), staff_arr })
  expect(await db.select({ money: commission.money }).from(commission).where(eq(commission.record_id, id))).toEqual([{ money: booked }])
})
