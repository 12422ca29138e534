import { expect, test } from 'vitest'
import { coupon } from '../marketing/schema'
import { testShop } from '../platform/testing'
import { records } from '../sales/schema'
import { giveCoupons, useCoupons } from './coupons'
import { users, users_coupon } from './schema'

const shop = await testShop()
const { db } = shop.service

test('a coupon is good for its days and is spent once, on a bill that it lowered', async () => {
  shop.setTime('2030-03-01T10:00:00+08:00')
  const [member] = await db.insert(users).values({ store_id: shop.store }).returning()
  const [off20] = await db
    .insert(coupon)
    .values({ store_id: shop.store, type: 1, name: '满100减20券', full: '100', reduce: '20', validity: 7 })
    .returning()
  const [bill] = await db.insert(records).values({ store_id: shop.store, type: 5 }).returning()
  const ids = await shop.inside(shop => giveCoupons(shop, member!.id, [{ id: off20!.id, number: 2 }], 'record', bill!.id))
  const spend = (id: number, off: string) => shop.inside(shop => useCoupons(shop, [{ id, off }], bill!.id))
  await spend(ids[0]!, '0.00')
  await spend(ids[1]!, '20.00')
  await expect(spend(ids[1]!, '20.00')).rejects.toThrow('账单已变动')

  const held = await db.select().from(users_coupon).orderBy(users_coupon.id)
  expect(held.map(({ record_id, discount }) => [record_id, discount])).toEqual([
    [null, '0.00'],
    [bill!.id, '20.00'],
  ])
  expect(held[0]!.expire_time).toEqual(new Date('2030-03-08T10:00:00+08:00'))

  const elsewhere = await shop.stranger()
  const [theirs] = await db.insert(coupon).values({ store_id: elsewhere.store, type: 1, name: '别家的券' }).returning()
  await expect(shop.inside(shop => giveCoupons(shop, member!.id, [{ id: theirs!.id, number: 1 }], 'record', bill!.id))).rejects.toThrow(
    '数据不存在',
  )
})
