import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { product } from '../items/schema'
import { saveSetting } from '../platform/settings'
import { testShop } from '../platform/testing'
import { audit } from '../sales/settle/audit'
import { moveStock } from './ledger'
import { stock, stock_movement } from './schema'

const shop = await testShop()
const { db } = shop.service
const [shampoo] = await db.insert(product).values({ store_id: shop.store, uuid: 'g', type: 1, name: '洗发水' }).returning()
const product_id = shampoo!.id

const move = (nums: number[], sale = false) =>
  shop.inside(shop =>
    moveStock(
      shop,
      nums.map(num => ({ product_id, num: String(num), type_name: '测试', source: 'test', source_id: 1 })),
      { sale },
    ),
  )
const stockRow = async () => (await db.select().from(stock).where(eq(stock.product_id, product_id)))[0]!

test('only a sale takes more than there is, and what runs low is marked', async () => {
  await shop.inside(shop => saveSetting(shop, 'stock_warn', { warn_num: '3', status: 1 }))
  await move([4, -2, 3])
  expect(await stockRow()).toMatchObject({ stock: '5.00', warned_at: null })
  await expect(move([-6])).rejects.toThrow('库存不足')
  await Promise.all([move([-3], true), move([-3], true)])
  const low = await stockRow()
  expect(low.stock).toBe('-1.00')
  expect(low.warned_at).not.toBeNull()
  await move([0.5])
  expect((await stockRow()).warned_at).toEqual(low.warned_at)

  const moved = await db.select().from(stock_movement).orderBy(stock_movement.id)
  expect(moved.map(row => Number(row.after))).toEqual([4, 2, 5, 2, -1, -0.5])
  expect(await shop.inside(({ tx }) => audit(tx))).toEqual([])
})
