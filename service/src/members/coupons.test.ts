import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { coupon, coupon_grant } from '../marketing/schema'
import { testShop } from '../platform/testing'
import { records } from '../sales/schema'
import { giveCoupons, returnCoupons, useCoupons } from './coupons'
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
  expect((await elsewhere.reply('/users/coupon/used', { id: ids[0]! })).msg).toBe('该优惠券已失效')
})

test('a refund does not bring back a coupon whose sale or issue has been taken back meanwhile', async () => {
  const { store: store_id } = shop
  const [member] = await db.insert(users).values({ store_id }).returning()
  const [ninety] = await db.insert(coupon).values({ store_id, type: 3, name: '9折券', discount: 90, validity: 7 }).returning()
  const bill = async (refund = 0) => (await db.insert(records).values({ store_id, type: 5, refund }).returning())[0]!.id
  const issue = async (status: number) =>
    (
      await db
        .insert(coupon_grant)
        .values({ store_id, coupon_id: ninety!.id, number: 1, receive_type: 2, receive_range: 2, status })
        .returning()
    )[0]!.id
  const sources = [['record', await bill(1)], ['record', await bill()], ['grant', await issue(1)], ['grant', await issue(0)]] as const // oxfmt-ignore
  const spent = await bill()
  const ids = await shop.inside(async shop => {
    const ids: number[] = []
    for (const from of sources) ids.push(...(await giveCoupons(shop, member!.id, [{ id: ninety!.id, number: 1 }], from[0], from[1])))
    const used = ids.map(id => ({ id, off: '1.00' }))
    await useCoupons(shop, used, spent)
    await returnCoupons(shop, spent)
    return ids
  })
  const held = await db.select().from(users_coupon).where(eq(users_coupon.users_id, member!.id)).orderBy(users_coupon.id)
  expect(held.filter(({ deleted_at }) => !deleted_at)).toMatchObject([ids[1], ids[3]].map(id => ({ id, used_at: null, record_id: null })))
})
