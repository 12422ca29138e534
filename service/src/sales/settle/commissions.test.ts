import type { Right } from '@velmora/contract/rights'
import type { Id } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { card_types } from '../../cards/schema'
import { users_card, users_card_product } from '../../members/schema'
import { timeText } from '../../platform/dates'
import { commission, commission_rule, ladder, staff } from '../../staff/schema'
import { saveCommissionSettings } from '../../staff/settings'
import { exampleShop } from '../testing'

const { shop, db, S, T, A, B, member } = await exampleShop()

const commissionsFor = (record: Id) => db.select({ money: commission.money }).from(commission).where(eq(commission.record_id, record))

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
  expect(await commissionsFor(id)).toEqual([{ money: booked }])
})

test('whoever serves a line earns with that line, and however often he is named, once', async () => {
  const { reply } = await shop.operator('consume', 'addMoney')
  const row = (staff_id: Id, product_id?: Id) => ({ product_id, staff_id })
  const sell = async (lines: Id[][], staff_arr: object[]) => {
    const products = JSON.stringify(lines.map(staff => ({ id: S, number: 1, staff })))
    const { id } = await shop.call('/users/record/consume/fast', { products, staff_arr: JSON.stringify(staff_arr) })
    return (await commissionsFor(id)).map(({ money }) => money)
  }
  await db.update(commission_rule).set({ compute_mode: 2 }).where(eq(commission_rule.target_id, S))
  const both = [row(A, S), row(B, S)]
  expect(await sell([[A], [B]], both)).toEqual(['10.00', '5.00'])
  expect(await sell([[A, B]], both)).toEqual(['5.00', '2.50'])
  // A phone that names nobody on its lines, and one that names somebody else, too.
  expect(await sell([[], []], [...both, ...both])).toEqual(['5.00', '2.50', '5.00', '2.50'])
  expect(await sell([[A]], both)).toEqual(['10.00'])

  const often = JSON.stringify(Array(500).fill(row(A)))
  const amount = await reply('/users/record/consume/fast', { money: '80', staff_arr_all: often })
  expect(await commissionsFor(amount.data.id)).toEqual([{ money: '8.00' }])
  const users_id = await member('often')
  const topUp = await reply('/users/card/post1', { users_id, type: 3, money: '80', real_collect: '80', staff_arr: often })
  expect(await commissionsFor(topUp.data.id)).toEqual([{ money: '8.00' }])
})

test('a bill that is entered afterwards earns what its own month has reached', async () => {
  const stage = { store_id: shop.store, ladder_type: 1, type: 1 } as const
  await db.insert(ladder).values([
    { ...stage, start: '0', end: '100', radio: '1' },
    { ...stage, start: '100', end: '9999', radio: '20' },
  ])
  const [late] = await db.insert(staff).values({ store_id: shop.store, name: '夜班' }).returning()
  const before = new Date()
  before.setDate(0)
  const sell = async (created_at: Date) => {
    const sold = { products: JSON.stringify([{ id: S, number: 1 }]), staff_arr: JSON.stringify([{ product_id: S, staff_id: late!.id }]) }
    const { id } = await shop.call('/users/record/consume/fast', { ...sold, created_at: timeText(created_at) })
    return (await commissionsFor(id))[0]!.money
  }
  expect([await sell(before), await sell(new Date()), await sell(before), await sell(new Date())]).toEqual([
    '1.00',
    '1.00',
    '20.00',
    '20.00',
  ])
  await db.delete(ladder)
})

test('whoever was deleted meanwhile is named, and earns nothing more', async () => {
  const [left] = await db.insert(staff).values({ store_id: shop.store, name: '周敏', deleted_at: new Date() }).returning()
  const staff_arr = JSON.stringify([{ staff_id: A }, { staff_id: left!.id }])
  const sale = { users_id: await member('X'), type: 3, money: '80', real_collect: '80', staff_arr }
  expect((await shop.reply('/users/card/post1', sale)).msg).toBe('员工周敏已删除，请重新选择')
})

test('counts for any item reward whoever served by the price that was named, other counts by the list price', async () => {
  await shop.inside(shop => saveCommissionSettings(shop, { royalty_method: 2 }))
  const users_id = await member('X')
  const store_id = shop.store
  for (const [card_type, money] of [
    [7, '6.00'],
    [3, '8.00'],
  ] as const) {
    const [type] = await db.insert(card_types).values({ store_id, type: card_type, name: '卡', price: '100' }).returning()
    const [card] = await db.insert(users_card).values({ store_id, users_id, card_id: type!.id, card_type, surplus_number: 9 }).returning()
    const [item] = await db.insert(users_card_product).values({ store_id, users_card_id: card!.id, product_id: T, number: 9 }).returning()
    const bill = (price: string) => ({
      users_id,
      users_card_id: card!.id,
      users_product: JSON.stringify([{ id: item!.id, number: 1, price }]),
      staff_arr: JSON.stringify([{ product_id: T, staff_id: A, money: '1', typed: 0 }]),
    })
    const { id } = await shop.call('/users/record/consume', bill('60.00'))
    expect(await commissionsFor(id)).toEqual([{ money }])

    const clerk = await shop.operator('deductCard')
    const greedy = await clerk.reply('/users/record/consume', bill('9999.00'))
    if (card_type === 7) expect(greedy.msg).toBe('本次售价不能高于原价')
    else expect((await shop.call('/log/infoPc', { id: greedy.data.id })).product[0]!.new_product_price).toBe('80.00')
  }
})
