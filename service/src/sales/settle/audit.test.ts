import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { exampleShop } from '../testing'
import { audit } from './audit'

const { shop, T, H, X } = await exampleShop()
const list = (...rows: object[]) => JSON.stringify(rows)
const top = { users_id: X, payment_method: list({ id: 4, money: 80 }), money: 80, real_collect: 80 }
await shop.call('/users/card/post1', { ...top, type: 3 })
await shop.call('/users/card/post1', { ...top, type: 2, product: list({ id: T, number: 3 }) })
await shop.call('/users/record/consume/all', {
  users_id: X,
  products: list({ id: H, number: 1 }),
  payment_method: list({ id: 4, money: 25 }),
})

test.each([
  [`update users set money = money + 1`, /another figure/],
  [`update users set total = total + 1`, /another sum in all/],
  [`update users_card_product set number = number - 1`, /an item on a card/],
  [`update users_card set surplus_number = surplus_number + 1`, /a card has another count/],
  [`update member_log set before = before + 1, "after" = "after" + 1 where field = 'money'`, /gap/],
  [`update lots set "left" = "left" - 1 where field = 'number'`, /lots/],
  [`update stock set stock = stock + 1`, /the stock/],
  [`update record_pay set money = money - 1`, /took in another sum/],
])('the audit sees %s', async (tampering, fault) => {
  expect(await shop.inside(({ tx }) => audit(tx))).toEqual([])
  const undone = shop.inside(async ({ tx }) => {
    await tx.execute(sql.raw(tampering))
    throw Object.assign(new Error('undone'), { found: await audit(tx) })
  })
  const { found } = await undone.catch(error => error as { found: string[] })
  expect(found.join('\n')).toMatch(fault)
})
