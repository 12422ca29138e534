// Coupons that the demo shop has given out, and its alliances with a photographer.
import { eq } from 'drizzle-orm'
import { coupon, union_activity, union_present } from '../../marketing/schema'
import { timeText } from '../../platform/dates'
import { store } from '../../platform/schema'
import { daysAgo } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'

export async function fillCoupons(call: DemoCall, inside: DemoInside) {
  const now = await inside(async shop => shop.now())
  const { list: coupons } = await call('/coupon')
  const named = (name: string) => JSON.stringify([{ id: coupons.find(coupon => coupon.name === name)!.id, num: 1 }])
  const period = { start_time: timeText(daysAgo(now, 7)), end_time: timeText(daysAgo(now, -60)) }
  // Whoever has not come for long is asked back.
  const { list: asleep } = await call('/users', { is_sleep: 1, limit: 20 })
  await call('/coupon/grant/post', {
    coupon: named('9折券'),
    receive_type: 2,
    receive_range: 1,
    users: asleep.map(({ id }) => `${id},`).join(''),
  })
  await call('/coupon/grant/post', { coupon: named('护手霜礼品券'), receive_type: 1, receive_range: 3, ...period })

  const mobile = '13800000003'
  const theirs = await inside(async ({ tx }) => {
    const [photographer] = await tx.insert(store).values({ nickname: '拾光摄影', number: '0001', industry_id: 12, mobile }).returning()
    const values = { store_id: photographer!.id, type: 1, full: '300', reduce: '50', validity: 90, name: '满300减50券' } as const
    return (await tx.insert(coupon).values(values).returning())[0]!
  })
  const { id: union_store_id } = await call('/union_activity/chooseStore', { mobile })
  const { id } = await call('/union_activity/form', {
    union_store_id,
    ...period,
    condition: JSON.stringify({ type: 1, value: '500' }),
    presents: JSON.stringify([{ type: 1, value: theirs.id, number: 1 }]),
  })
  await inside(async ({ tx, store }) => {
    await tx.update(union_activity).set({ status: 1, reply_at: now }).where(eq(union_activity.id, id))
    // The photographer would like the same in return.
    const [invitation] = await tx
      .insert(union_activity)
      .values({
        store_id: union_store_id,
        union_store_id: store,
        start_time: daysAgo(now, 0),
        end_time: daysAgo(now, -90),
        type: 1,
        value: '800',
      })
      .returning()
    await tx.insert(union_present).values({ activity_id: invitation!.id, coupon_id: coupons.find(({ type }) => type === 1)!.id, number: 1 })
  })
}
