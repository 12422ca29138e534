// What was handed over or paid for before is neither sold nor a cost once more.
import type { CountLimit } from '@velmora/contract/codes'
import { and, eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { card_items, card_types } from '../cards/schema'
import { product } from '../items/schema'
import { users_card } from '../members/schema'
import { exampleShop } from '../sales/testing'

const { shop, db, S, H, A, B, member } = await exampleShop()
const list = (...rows: object[]) => JSON.stringify(rows)
const today = { date_type: 'tody' }
const costs = async () => (await shop.call('/stats/profit', today)).value.slice(4)
await db.update(product).set({ cost: '42' })

/** Sells a box for 450.00, and uses so many of its services. */
async function serve(services: { number: number; number_type?: CountLimit }, used: number) {
  const users_id = await member('X')
  const [box] = await db.insert(card_types).values({ store_id: shop.store, type: 5, name: '套盒', price: '500' }).returning()
  await db.insert(card_items).values({ card_id: box!.id, product_id: H, ...services })
  await shop.call('/users/card/post', { users_id, card_id: box!.id, real_collect: 450, payment_method: list({ id: 4, money: 450 }) })
  const [card] = await db
    .select()
    .from(users_card)
    .where(and(eq(users_card.users_id, users_id), eq(users_card.card_type, 5)))
  const item = (await shop.call('/users/card/info', { id: card!.id })).info.products[0]!
  const staff = [A, B].map(id => ({ id, is_zd: 0, self: 0 }))
  const [shown] = await shop.call('/productSet/goodsInfo', {
    type: 'consume',
    event: 3,
    users_id,
    card_type: 5,
    card: JSON.stringify({ product_id: H, number: used, card_id: box!.id, staff }),
  })
  const { id } = await shop.call('/users/record/consume', {
    users_id,
    users_card_id: card!.id,
    users_product: list({ id: item.id, number: used }),
    staff_arr: list({ product_id: H, staff_id: A }, { product_id: H, staff_id: B }),
  })
  const record = await shop.call('/log/infoPc', { id })
  const achieved = record.commission.map(({ achievement }) => achievement)
  expect(shown!.staff.map(({ achievement }) => achievement)).toEqual(achieved)
  return { money: record.money, achieved }
}

test('a box set is a cost when it is handed over; each service achieves its share of what was paid, and is no sale', async () => {
  expect(await serve({ number: 6 }, 2)).toEqual({ money: '0.00', achieved: ['150.00', '150.00'] })
  expect(await serve({ number: 0, number_type: 2 }, 3)).toEqual({ money: '0.00', achieved: ['0.00', '0.00'] })
  expect(await costs()).toEqual(['0.00', '84.00'])
  expect(await shop.call('/stats/top_sales', today)).toEqual({ list: [], total: 0 })
  expect((await shop.call('/stats/sale_detail', { ...today, product_id: H })).total).toBe(0)
})

test('a service that was exchanged for points is a cost when it is served', async () => {
  const users_id = await member('Y', { integral: 50, total_integral: 50 })
  await db.update(product).set({ integral: 10 })
  const before = await costs()
  await shop.call('/users/exchange', { users_id, products: list({ id: S, number: 1 }, { id: H, number: 1 }) })
  expect(await costs()).toEqual([before[0], '126.00'])
  const { list: cards } = await shop.call('/users/card', { users_id })
  const { info } = await shop.call('/users/card/info', { id: cards[0]!.id })
  await shop.call('/users/record/consume', {
    users_id,
    users_card_id: cards[0]!.id,
    users_product: list({ id: info.products[0]!.id, number: 1 }),
  })
  expect(await costs()).toEqual(['42.00', '126.00'])
})
