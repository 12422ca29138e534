import { day } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { eq, sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { useCoupons } from '../members/coupons'
import { users_coupon } from '../members/schema'
import { addCredit } from '../messaging/credit'
import { sendMessages } from '../messaging/outgoing'
import { runJobs } from '../platform/schedule'
import { testShop } from '../platform/testing'
import { records } from '../sales/schema'
import { creditIssues } from './grants'
import { coupon_grant } from './schema'

const shop = await testShop()
const { db } = shop.service
shop.setTime('2027-01-01 10:00')

const { id: off20 } = await shop.call('/coupon/post', { type: 1, full: '100', reduce: '20', validity: 7 })
const { id: off10 } = await shop.call('/coupon/post', { type: 3, discount: 90, validity: 30 })
const join = async (mobile: string) => (await shop.call('/users/post', { name: mobile, mobile })).users_id
const [ann, ben, cat] = [await join('13900000001'), await join('13900000002'), await join('13900000003')]

const post = (sent: object) =>
  shop.reply('/coupon/grant/post', { remark: '', users: '', start_time: '', end_time: '', sms_send: 0, ...sent })
/** The newest comes first. */
const latest = async () => (await shop.call('/coupon/grant')).list[0]!
const holders = async (coupon_grant_id: Id) =>
  (await shop.call('/users/coupon', { coupon_grant_id })).list.map(({ user }) => user.name).sort()
const claim = (mobile: string) => shop.sandbox<{ msg: string; code: number }>(`act/${place}`, { store: shop.store, sent: { mobile } })
const { list: acts } = await shop.sandbox<{ list: { what: string }[] }>('acts')
const place = acts.findIndex(({ what }) => what === '领取优惠券')

test('chosen members have several coupons at once', async () => {
  const coupon = JSON.stringify([{ id: off20, num: 2 }, { id: off10, num: 1 }]) // oxfmt-ignore
  expect(await post({ coupon, receive_type: 2, receive_range: 1, users: `${ann},${cat},`, sms_send: 1 })).toMatchObject({ code: 0 })
  expect((await shop.call('/users/coupon', { users_id: ann })).total).toBe(3)
  expect((await shop.call('/users/coupon', { users_id: ben })).total).toBe(0)
  const grants = (await shop.call('/coupon/grant')).list
  expect(grants.map(({ coupon, recive_num }) => [coupon.name, recive_num])).toEqual([['9折券', 2], ['满100减20券', 4]]) // oxfmt-ignore
  expect(await holders(grants[0]!.id)).toEqual(['13900000001', '13900000003'])
  expect(grants[0]!.admin).toEqual({ name: '测试', is_admin: 1 })
  expect((await db.select().from(coupon_grant))[0]!.sms_send).toBe(0)
})

test('those who were chosen for coupons hear of it once, where the store wants that and has credit', async () => {
  await shop.call('/edit/profile', { sms_send2: 1 })
  const coupon = JSON.stringify([{ id: off20, num: 1 }, { id: off10, num: 2 }]) // oxfmt-ignore
  const give = () => post({ coupon, receive_type: 2, receive_range: 1, users: `${ben},` })
  expect((await give()).msg).toBe('发放成功，短信余量不足，未发送短信')
  await shop.inside(shop => addCredit(shop, 2, '测试'))
  expect((await give()).msg).toBe('发放成功')
  await sendMessages.run(shop.service)
  const { list } = await shop.sandbox<{ list: { to: string; text: string }[] }>('messages')
  expect(list).toMatchObject([{ to: '13900000002', text: expect.stringContaining('“满100减20券”1张、“9折券”2张') }])
  // Of more than an SMS has room for it names the first.
  await shop.inside(shop => addCredit(shop, 1, '测试'))
  const many = JSON.stringify([off20, off10, off20, off10].map(id => ({ id, num: 1 })))
  await post({ coupon: many, receive_type: 2, receive_range: 1, users: `${cat},` })
  await sendMessages.run(shop.service)
  const { list: texts } = await shop.sandbox<{ list: { to: string; text: string }[] }>('messages')
  expect(texts[0]).toMatchObject({ to: '13900000003', text: expect.stringContaining('送您“满100减20券”1张等4种优惠券，') })
  // Whoever has no phone is told nothing, which is no message.
  const { users_id } = await shop.call('/users/post', { name: '无号', mobile: '' })
  await post({ coupon, receive_type: 2, receive_range: 1, users: String(users_id) })
  expect((await shop.call('/sms/batch/history')).total).toBe(2)
  await shop.call('/edit/profile', { sms_send2: 2 })
})

test('whoever was woken with coupons is awake once he buys something', async () => {
  const wake = (ids: Id[]) =>
    shop.call('/awaken/post', {
      users_ids: JSON.stringify(ids.map(String)),
      coupon_ids: JSON.stringify([{ type: 1, coupon_id: String(off20) }]),
    })
  const total = (await shop.call('/coupon/grant')).total
  await wake([ann, cat])
  const records = async () => (await shop.call('/awaken/user')).list.map(({ user, status }) => [user!.id, status])
  expect(await records()).toEqual([[cat, 0], [ann, 0]]) // oxfmt-ignore
  shop.setTime('2027-01-01 11:00')
  await shop.call('/users/record/consume/all', { users_id: ann, money: '10', payment_method: JSON.stringify([{ id: 4, money: '10' }]) })
  expect(await records()).toEqual([[cat, 0], [ann, 1]]) // oxfmt-ignore
  shop.setTime('2027-01-01 12:00')
  await wake([ann])
  expect(await records()).toEqual([[ann, 0], [cat, 0]]) // oxfmt-ignore
  const { list } = await shop.call('/awaken/user')
  expect((await shop.call('/awaken/user/info', { id: list[0]!.id })).user_coupon).toHaveLength(2)
  // They have a list of their own.
  expect((await shop.call('/coupon/grant')).total).toBe(total)
  shop.setTime('2027-01-01 10:00')
})

test('a withdrawal takes back what nobody has used', async () => {
  const { id } = await latest()
  const [held] = (await shop.call('/users/coupon', { coupon_grant_id: id })).list
  const [bill] = await db.insert(records).values({ store_id: shop.store, type: 5 }).returning()
  await shop.inside(shop => useCoupons(shop, [{ id: held!.id, off: '5.00' }], bill!.id))
  expect(await shop.call('/coupon/grant/info', { id })).toEqual({ all_number: 2, has_number: 2, has_used: 1, not_claimed: 0 })
  await shop.call('/coupon/grant/rollback', { id })
  expect(await latest()).toMatchObject({ status: 1, recive_num: 1, used_num: 1 })
  expect(await holders(id)).toEqual([held!.user.name])
  expect((await shop.reply('/coupon/grant/rollback', { id })).msg).toBe('该发放已撤回')
})

test('a large issue goes on in the background, once for each member, until it is withdrawn', async () => {
  await db.execute(
    sql`insert into users (store_id, name, created_at) select ${shop.store}, 'many', '2026-01-01' from generate_series(1, 120)`,
  )
  const everybody = (await shop.call('/users/all/id')).ids.length
  const coupon = JSON.stringify([{ id: off10, num: 99 }])
  await post({ coupon, receive_type: 2, receive_range: 2, users: `${ben},` })
  const { id, recive_num } = await latest()
  expect(recive_num).toBeLessThan(99 * (everybody - 1))
  const stranger = await shop.stranger()
  expect((await stranger.reply('/users/coupon', { coupon_grant_id: id })).msg).toBe('数据不存在')
  expect((await stranger.reply('/coupon/grant/rollback', { id })).msg).toBe('数据不存在')
  expect((await shop.call('/coupon/grant/info', { id })).all_number).toBe(99 * (everybody - 1))
  // The coupon was promised.
  await shop.call('/coupon/del', { id: off10 })
  expect(await runJobs(shop.service, [creditIssues])).toEqual(['coupon issues'])
  const each = await db.select({ number: sql`count(*)` }).from(users_coupon).where(eq(users_coupon.source_id, id)).groupBy(users_coupon.users_id) // oxfmt-ignore
  expect(each).toEqual(Array(everybody - 1).fill({ number: 99 }))
  expect(await shop.call('/coupon/grant/info', { id })).toMatchObject({ has_number: 99 * (everybody - 1), not_claimed: 0 })

  const more = JSON.stringify([{ id: off20, num: 99 }])
  await post({ coupon: more, receive_type: 2, receive_range: 2 })
  await shop.call('/coupon/grant/rollback', { id: (await latest()).id })
  shop.setTime('2027-01-01 10:05')
  await runJobs(shop.service, [creditIssues])
  expect(await latest()).toMatchObject({ recive_num: 0, status: 1 })
})

test('members claim a coupon once, while they may', async () => {
  const coupon = JSON.stringify([{ id: off20, num: 1 }])
  const during = { coupon, receive_type: 1, start_time: '2027-01-02 00:00:00', end_time: '2027-01-05 00:00:00' }
  await post({ ...during, receive_range: 1, users: `${ann},` })
  const forAnn = await latest()
  await post({ ...during, receive_range: 3 })
  const forNew = await latest()
  expect((await claim('13900000001')).msg).toBe('没有可领取的优惠券')

  shop.setTime('2027-01-03 10:00')
  await join('13900000004')
  expect(await shop.call('/coupon/grant/info', { id: forNew.id })).toMatchObject({ all_number: 1, not_claimed: 1 })
  const replies = await Promise.all(['1', '1', '2', '4'].map(last => claim(`1390000000${last}`)))
  expect(replies.filter(({ code }) => code === 0)).toHaveLength(2)
  expect([await holders(forAnn.id), await holders(forNew.id)]).toEqual([['13900000001'], ['13900000004']])
  const [held] = await db.select().from(users_coupon).where(eq(users_coupon.source_id, forAnn.id))
  expect(held!.expire_time.getTime() - held!.start_time.getTime()).toBe(7 * day)

  await join('13900000005')
  await shop.call('/coupon/grant/rollback', { id: forNew.id })
  expect((await claim('13900000005')).msg).toBe('没有可领取的优惠券')
})

test.each([
  [{ coupon: '[]' }, '请选择优惠券'],
  [{ coupon: '[{"id":1,"num":1}]' }, '优惠券已删除，请重新选择'],
  [{ coupon: `[{"id":${off20},"num":0}]` }, '请输入张数'],
  [{ receive_range: 1 }, '请选择指定会员'],
  [{ receive_range: 3 }, '请选择范围'],
  [{ receive_type: 1 }, '请选择起始时间'],
  [{ receive_type: 1, start_time: '2027-01-02 10:00:00' }, '请选择结束时间'],
  [{ receive_type: 1, start_time: '2027-01-02 10:00:00', end_time: '2027-01-02 10:00:00' }, '结束时间不能小于开始时间'],
])('an issue with %j is refused', async (sent, text) => {
  expect((await post({ coupon: `[{"id":${off20},"num":1}]`, receive_type: 2, receive_range: 2, ...sent })).msg).toBe(text)
})
