import { charactersOf, piecesOf } from '@velmora/contract/messaging/credit'
import { beforeEach, expect, test, vi } from 'vitest'
import { outsiders } from '../finance/testing'
import type { Message } from '../platform/outside'
import { sandbox_message } from '../platform/outside/schema'
import { filledText } from '../platform/outside/texts'
import { runJobs } from '../platform/schedule'
import { Refusal, refuse } from '../platform/shop'
import { testShop } from '../platform/testing'
import { greetBirthdays, visitAgain } from './care'
import { addCredit } from './credit'
import { sendMessages, writeTo } from './outgoing'
import { outgoing, sms_credit } from './schema'

const shop = await testShop()
const { db } = shop.service
const decide = outsiders(shop)
shop.setTime('2027-01-10 08:00')

const join = async (name: string, mobile = '', extra = {}) => (await shop.call('/users/post', { name, mobile, ...extra })).users_id
const ann = await join('安', '13900000001', { birthday: '1990-01-10' })
const ben = await join('本', '13900000002')
const nobody = await join('无号')

const credit = async () => (await shop.call('/store/info')).info.sms_number
const sent = async () =>
  (await db.select().from(sandbox_message).orderBy(sandbox_message.to))
    .filter(({ kind }) => kind !== 'push')
    .map(({ to, text }) => `${to} ${text}`)
/** Everything that waits goes out. */
const deliver = () => sendMessages.run(shop.service)
const fill = (number: number) => shop.inside(shop => addCredit(shop, number, '测试'))
const setCredit = (number: number) => db.update(sms_credit).set({ number })

const buy = (users_id: number) =>
  shop.call('/users/record/consume/all', { users_id, money: '30', payment_method: JSON.stringify([{ id: 4, money: '30' }]) })

beforeEach(() => db.delete(sandbox_message))

const papers = { company_name: '悦己', no: '9133', name: '周敏', id_number: '3301', mobile: '13800000000', content: '样例' }
const pictures = { image: '/1', id_card_front: '/2', id_card_back: '/3', id_card_hold: '/4' }

test('an SMS counts once for each 70 characters with its signature', () => {
  expect([0, 57, 58, 127, 128].map(length => piecesOf(charactersOf('悦己美发', 'x'.repeat(length))))).toEqual([1, 1, 2, 2, 3])
})

test('a package is credited once it has been paid', async () => {
  const [small] = (await shop.call('/sms/setmeal/all')).list
  const order = { sms_setmeal_id: small!.id, sms_setmeal_price: small!.total, sms_setmeal_number: small!.number, type: 'wechat' }
  expect((await shop.reply('/createSmsOrder', { ...order, sms_setmeal_price: '0.01' })).msg).toBe('套餐已变动，请重新打开')
  const { sandbox } = (await shop.call('/createSmsOrder', order)) as { sandbox: string }
  expect(await credit()).toBe(0)
  for (const status of ['paid', 'paid']) await shop.http.inject({ method: 'POST', url: sandbox, payload: { status } })
  expect(await credit()).toBe(500)
  expect(await shop.call('/sms/log')).toMatchObject([{ type: 1, number: 500 }])
})

test('a store applies once for its signature, and a verdict on what it said before is none', async () => {
  const batch = { type: 1, content: '新年快乐', user_ids: '' }
  expect((await shop.reply('/sms/batch/send', batch)).msg).toContain('签名')
  expect((await shop.reply('/sms/signature/form', papers)).msg).toBe('请上传营业执照')
  const { id } = await shop.call('/sms/signature/form', { ...papers, ...pictures, id: '' })
  expect((await shop.reply('/sms/signature/form', { ...papers, ...pictures })).msg).toContain('已申请')
  const { list } = await shop.sandbox<{ list: { id: string }[] }>('reviews')
  await shop.call('/sms/signature/form', { ...papers, ...pictures, id, content: '另一样例' })
  await shop.sandbox(`review/${list[0]!.id}`, { status: 'approved' })
  expect(await shop.call('/sms/signature/list')).toMatchObject([{ status: 1 }])
  await decide('短信签名', 'approved')
  const [row] = await shop.call('/sms/signature/list')
  expect(row).toMatchObject({ status: 2, signature: '测试店' })
  expect(Object.keys(row!)).not.toContain('id_card_front')
  expect((await (await shop.stranger()).reply('/sms/signature/detail', { id })).msg).toBe('数据不存在')
  expect((await shop.reply('/sms/signature/form', { ...papers, ...pictures, id })).msg).toContain('不能修改')
})

test('the letter to be signed names whoever runs the service', async () => {
  const { outside } = shop.service
  const { signature } = outside
  outside.signature = '云店科技'
  await shop.call('/sms/autograph/sendEmail', { email: 'owner@shop.example' })
  outside.signature = signature
  const [letter] = await db.select().from(sandbox_message)
  expect(Buffer.from(letter!.attachment!.content, 'base64').toString()).toContain('兹授权“云店科技”以本公司')
})

test('a batch reaches each number once, is paid at once, and goes out once', async () => {
  await join('安之母', '13900000009')
  const before = await credit()
  const content = ' 新年快乐 '.repeat(12)
  await shop.call('/sms/batch/send', { type: 1, content, autograph: '别家', user_ids: '' })
  expect(await credit()).toBe(before - 6)
  await deliver()
  expect(await sent()).toEqual([])
  await decide('短信群发', 'approved')
  const send = vi.spyOn(shop.service.outside, 'send')
  await shop.atOnceIn(outgoing, deliver, deliver)
  expect(send).toHaveBeenCalledTimes(3)
  send.mockRestore()
  await deliver()
  expect(await sent()).toEqual(['13900000001', '13900000002', '13900000009'].map(to => `${to} 【测试店】${content}拒收请回复R`))
  const { list } = await shop.call('/sms/batch/history')
  expect(list).toMatchObject([{ content, number: 3, total_fee_count: 6, admin: { name: '测试', is_admin: 1 } }])
  const clerk = await shop.operator('sendMessage')
  expect((await (await shop.stranger()).reply('/sms/batch/detail', { id: list[0]!.id })).msg).toBe('数据不存在')
  expect((await clerk.call('/sms/batch/detail', { id: list[0]!.id })).logs[0]).toMatchObject({ user: { name: '安' }, phone: '139****0001' })

  await setCredit(1)
  const toTwoMembers = { type: 2, content: 'x', user_ids: `${ann},${ben}` }
  expect((await shop.reply('/sms/batch/send', toTwoMembers)).msg).toBe('您的短信包剩余不足，请购买后重试')
  expect([await credit(), (await shop.call('/sms/batch/history')).total]).toEqual([1, 1])
  for (const user_ids of ['', String(nobody)]) expect((await shop.reply('/sms/batch/send', { ...toTwoMembers, user_ids })).code).toBe(-1)
})

test('after a purchase the customer hears of it, as long as the store has credit', async () => {
  await buy(ann)
  await shop.call('/edit/profile', { consume_sms_notify: 1 })
  await buy(ann)
  await buy(ann)
  await setCredit(1)
  await deliver()
  expect(await sent()).toEqual(['13900000001 【Velmora】尊敬的安，您在测试店有一笔消费30.00元，储值余额0.00元。如有疑问请联系门店。'])
  await buy(ann)
  await deliver()
  // Said once, however many it concerns.
  expect((await shop.call('/sms/log')).slice(0, 2)).toMatchObject([
    { remarks: '消费通知未发送：短信余量不足', number: 0 },
    { remarks: '消费通知', number: 1 },
  ])
  await fill(5)
  await deliver()
  expect(await credit()).toBe(5)
  await shop.call('/edit/profile', { consume_sms_notify: 2 })
})

test('a store has its SMS back, and reads why, when nobody can get them, or no provider takes them for a day', async () => {
  const { outside } = shop.service
  vi.spyOn(console, 'error').mockReturnValue()
  const send = async ({ to, template }: Message) => {
    if (to === '13900000002') refuse('该手机号无法接收短信', { reason: 'undeliverable' })
    throw template ? new Refusal('短信未开通') : new Error('no answer')
  }
  shop.service.outside = { ...outside, send }
  const before = await credit()
  const letter = { to: '13900000001', ...filledText('coupons', { store: '测试店', coupons: '2张优惠券' }) }
  await shop.inside(shop => writeTo(shop, { kind: 'sms', about: '测试' }, [letter, { ...letter, to: '13900000002' }]))
  await shop.call('/sms/batch/send', { type: 2, content: '新年快乐', user_ids: String(ann) })
  await decide('短信群发', 'approved')
  const left = []
  for (const time of ['2027-01-10 08:00', '2027-01-10 08:20', '2027-01-11 08:20', '2027-01-11 08:40']) {
    shop.setTime(time)
    await deliver()
    left.push(before - (await credit()))
  }
  vi.restoreAllMocks()
  shop.service.outside = outside
  await deliver()
  expect([left, await sent()]).toEqual([[2, 2, 0, 0], []])
  const log = (await shop.call('/sms/log')).filter(({ remarks }) => remarks.includes('未发送'))
  expect(log.slice(0, 3)).toMatchObject([
    { remarks: '短信群发未发送：短信平台未受理，请联系客服', type: 1, number: 1 },
    { remarks: '测试未发送：短信未开通', type: 1, number: 1 },
    { remarks: '测试未发送：该手机号无法接收短信', type: 1, number: 1 },
  ])
  expect((await shop.call('/sms/batch/history')).list[0]).toMatchObject({ number: 0, total_fee_count: 0 })
})

test('what failed while the clock was eight hours ahead is sent once it is right again', async () => {
  const { outside } = shop.service
  vi.spyOn(console, 'error').mockReturnValue()
  shop.service.outside = { ...outside, send: () => Promise.reject(new Error('no network yet')) }
  const letter = { to: '13900000001', ...filledText('coupons', { store: '测试店', coupons: '2张优惠券' }) }
  await shop.inside(shop => writeTo(shop, { kind: 'sms', about: '测试' }, [letter]))
  shop.setTime('2027-01-11 17:00')
  await deliver()
  vi.restoreAllMocks()
  shop.service.outside = outside
  shop.setTime('2027-01-11 09:00')
  await deliver()
  expect(await sent()).toHaveLength(1)
})

test('a birthday is greeted once, late if need be, but on no other day', async () => {
  const greet = async (time: string) => {
    shop.setTime(time)
    await runJobs(shop.service, [greetBirthdays, sendMessages])
    return (await sent()).length
  }
  expect((await shop.call('/birthday/care/get')).data).toBeNull()
  await shop.call('/edit/profile', { sms_send1: 1 })
  expect((await shop.call('/birthday/care/get')).data).toMatchObject({ status: 1, hour: '09' })
  await shop.call('/birthday/care/set', { hour: '10', minute: '30', status: 1 })
  expect((await shop.call('/store/info')).info.sms_send1).toBe(1)
  expect([await greet('2027-01-10 10:29'), await greet('2027-01-10 23:00'), await greet('2027-01-10 23:10')]).toEqual([0, 1, 1])
  expect((await sent())[0]).toContain('尊贵的测试店会员安，今天是您的生日')
  expect([await greet('2027-01-11 10:31'), await greet('2027-01-12 10:31')]).toEqual([1, 1])
})

test('a return visit follows a purchase once, however long nobody could send it, but none that was refunded', async () => {
  const visit = async (time: string) => {
    shop.setTime(time)
    await runJobs(shop.service, [visitAgain, sendMessages])
    return (await sent()).map(text => text.slice(0, 11))
  }
  shop.setTime('2027-02-01 10:00')
  await buy(ann)
  shop.setTime('2027-02-01 10:05')
  const later = { day: 1, hour: '', minute: 30, status: 1 }
  await shop.call('/return/visit/set', { ...later, content: '效果还满意吗？' })
  await decide('自动回访', 'approved')
  shop.setTime('2027-02-01 11:00')
  await buy(ben)
  await buy(ben)
  const { id } = await buy(ann)
  await shop.call('/log/refund', { id })
  shop.setTime('2027-02-02 11:00')
  await buy(ben)
  expect(await visit('2027-02-02 11:29')).toEqual([])
  expect([await visit('2027-02-03 21:00'), await visit('2027-02-04 07:59')]).toEqual([[], []])
  expect(await visit('2027-02-04 09:00')).toEqual(['13900000002'])
  expect(await visit('2027-02-04 09:02')).toEqual(['13900000002'])
  expect((await sent())[0]).toContain('测试店回访：效果还满意吗？')

  // Another text has to be approved first.
  await shop.call('/return/visit/set', { ...later, content: '欢迎再来' })
  await buy(ann)
  expect(await visit('2027-02-06 09:00')).toHaveLength(1)
  await decide('自动回访', 'approved')
  expect(await visit('2027-02-06 09:02')).toEqual(['13900000001', '13900000002'])
})

test('notices use approved texts, reach those whose WeChat is known, and are six a month', async () => {
  const { id } = await shop.call('/store/tpl_msg/add', { title: '春节放假', remark: '初一至初七休息' })
  const send = (extra = {}) => shop.reply('/store/tpl_msg/send', { template_id: id, type: '', ids: `${ann},${ben}`, ...extra })
  expect((await send()).msg).toBe('请选择审核已通过的模版')
  await decide('通知模板', 'approved')
  expect((await send()).msg).toContain('未关注公众号')
  const { list: acts } = await shop.sandbox<{ list: { what: string }[] }>('acts')
  const follow = acts.findIndex(({ what }) => what === '关注公众号')
  await shop.sandbox(`act/${follow}`, { store: shop.store, sent: { mobile: '13900000002', openid: 'wx2' } })
  for (let time = 0; time < 6; time++) expect((await send(time ? { type: 'all', ids: '' } : {})).code).toBe(0)
  expect((await send()).msg).toBe('每月限发送6次通知')
  await deliver()
  expect(await sent()).toEqual(Array(6).fill('wx2 春节放假\n初一至初七休息'))
  const { list } = await shop.call('/store/tpl_msg/log')
  expect(list.at(-1)).toMatchObject({ user_ids: `${ann},${ben}`, number: 1, title: '春节放假' })
  expect((await shop.call('/store/tpl_msg/detail', { log_id: list[0]!.id })).users).toMatchObject([{ name: '本' }])
  // What it says now is something else.
  await shop.call('/store/tpl_msg/add', { id, title: '清仓', remark: '全场五折' })
  expect((await shop.call('/store/tpl_msg/list')).list).toMatchObject([{ status: 0, status_text: '审核中' }])
})
