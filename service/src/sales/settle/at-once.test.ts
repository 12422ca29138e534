import { expect, test } from 'vitest'
import { card_items, card_types } from '../../cards/schema'
import { saveProduct } from '../../items/save'
import type { Shop } from '../../platform/shop'
import { sellCard } from '../checkouts/card-sale'
import { nothingChosen } from '../checkouts/input'
import { exampleShop } from '../testing'
import { audit } from './audit'
import { undoBill } from './refund'
import { settle } from './settle'

const { shop, db, G, H, member } = await exampleShop()
const theShop = await shop.inside(async shop => shop)

/** Without the second try that calls have after a deadlock. */
const inOneTransaction = <T>(run: (shop: Shop) => Promise<T>) => db.transaction(tx => run({ ...theShop, tx }))

const pay = { pay: [], use_balance: false, sources: [], info: {} }
const bill = (users_id: number, ...goods: number[]) =>
  inOneTransaction(shop =>
    settle(shop, {
      ...nothingChosen,
      ...pay,
      from: 'walkin',
      users_id,
      created_at: new Date(),
      lines: goods.map(product_id => ({ product_id, number: '1', addons: [], staffs: [] })),
    }),
  )

async function boxSet(...goods: number[]) {
  const [sold] = await db.insert(card_types).values({ store_id: shop.store, name: '套盒', price: '0', type: 5 }).returning()
  await db.insert(card_items).values(goods.map(product_id => ({ card_id: sold!.id, product_id, number: 1 })))
  return sold!.id
}
const sell = (users_id: number, card_id: number, gift: number) =>
  inOneTransaction(shop =>
    sellCard(shop, {
      ...pay,
      users_id,
      created_at: new Date(),
      staffs: [],
      sell: { card_id, real_collect: '0.00', items: [], gifts: [{ id: gift, number: 1 }], coupons: [] },
    }),
  )

test('bills, refunds and corrections of the same goods, in whatever order they name them, never end in a deadlock', async () => {
  const [ofG, ofH] = [await boxSet(G), await boxSet(H)]
  const people = await Promise.all(Array.from({ length: 6 }, (_, i) => member(`M${i}`)))
  const first = await Promise.all(people.map(id => bill(id, G, H)))
  await Promise.all(
    people.flatMap((id, i) => [
      bill(id, G, H),
      bill(id, H, G),
      sell(id, ofG, H),
      sell(id, ofH, G),
      inOneTransaction(shop => undoBill(shop, first[i]!.id)),
      inOneTransaction(shop => saveProduct(shop, { id: i % 2 ? G : H, stock: '11', old_stock: '10' })),
    ]),
  )
  expect(await shop.inside(({ tx }) => audit(tx))).toEqual([])
})
