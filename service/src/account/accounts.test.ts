import type { SmsEvent } from '@velmora/contract/account/sms-code'
import { day } from '@velmora/contract/time'
import { desc, eq } from 'drizzle-orm'
import { expect, test, vi } from 'vitest'
import { sandbox_message } from '../platform/outside/schema'
import { admin, attempts, captcha, store } from '../platform/schema'
import { refuse } from '../platform/shop'
import { testShop } from '../platform/testing'
import { passwordOf } from './sign-in'

const shop = await testShop()
const { db } = shop.service
const asNobody = { apitoken: '', storeid: '' }

let time = Date.now()
/** No number gets two codes within one. */
const minuteLater = () => shop.setTime(new Date((time += 60_000)).toISOString())

async function riddle() {
  const { key } = await shop.call('/captcha')
  const [row] = await db.select().from(captcha).where(eq(captcha.key, key))
  return { key, captcha: row!.answer }
}

/** Asks for a code as a person would, and reads it on the phone. */
async function codeFor(mobile: string, event: SmsEvent): Promise<string> {
  minuteLater()
  await shop.call('/send/sms', { ...(await riddle()), mobile, event })
  const [sms] = await db.select().from(sandbox_message).where(eq(sandbox_message.to, mobile)).orderBy(desc(sandbox_message.id))
  expect(sms!.text).toContain(sms!.code)
  return sms!.code
}

const form = { nickname: '花间美甲', industry_id: 4, password: 'flowers' }
const register = async (mobile: string) => shop.call('/register', { ...form, mobile, code: await codeFor(mobile, 'register') }, asNobody)
const signIn = (account: string, password: string) => shop.reply('/login/password', { account, password }, asNobody)
const signedIn = async (token: string) => (await shop.reply('/menu/tree', undefined, { apitoken: token, storeid: '' })).code === 0

test('registration opens a shop and signs its administrator in', async () => {
  const { token, data } = await register('13900000001')
  expect(data).toMatchObject({ is_admin: 1, default_store: { nickname: '花间美甲', industry_id: 4, mobile: '13900000001' } })
  expect(await signedIn(token)).toBe(true)
  // Else nobody could count the till in the evening.
  const { setting } = (await shop.reply('/setting', { key: 'payment_commission' }, { apitoken: token, storeid: '' })).data
  expect(setting).toMatchObject({ payment_method_open: 1 })
  expect(await signIn('13900000001', 'flowers')).toMatchObject({
    code: 0,
    data: { data: { default_store: { id: data.default_store.id } } },
  })

  const again = await shop.reply('/register', { ...form, mobile: '13900000001', code: '000000' }, asNobody)
  expect(again.msg).toBe('该手机号已有账号')
})

test('a code serves one phone, one purpose, once, for five minutes', async () => {
  const mobile = '13900000002'
  const attempt = async (code: string, to = mobile) => (await shop.reply('/register', { ...form, mobile: to, code }, asNobody)).msg
  const wrong = '验证码错误或已过期'
  expect(await attempt(await codeFor(mobile, 'bind'))).toBe(wrong)
  const code = await codeFor(mobile, 'register')
  expect(await attempt(code, '13900000003')).toBe(wrong)

  shop.setTime(new Date(time + 5 * 60_000 + 1000).toISOString())
  expect(await attempt(code)).toBe(wrong)
  shop.setTime(new Date(time).toISOString())

  expect(await attempt(code)).toBe('')
  expect((await shop.reply('/check/verification', { mobile, code, scene: 'register' })).msg).toBe(wrong)
})

test('a code that is on its way stays good: the next is made after a minute, and only if the provider sends it', async () => {
  const mobile = '13900000020'
  const ask = async () => (await shop.reply('/send/sms', { ...(await riddle()), mobile, event: 'register' })).msg
  const isGood = async (code: string) => (await shop.reply('/check/verification', { mobile, code, scene: 'register' })).msg === ''
  const code = await codeFor(mobile, 'register')
  shop.setTime(new Date(time + 18_000).toISOString())
  expect([await ask(), await isGood(code)]).toEqual(['请42秒后再获取验证码', true])

  const send = vi.spyOn(shop.service.outside, 'send')
  minuteLater()
  const log = vi.spyOn(console, 'error').mockReturnValue()
  send.mockImplementationOnce(async () => refuse('短信未开通'))
  expect([await ask(), await isGood(code)]).toEqual(['短信未开通', true])
  // Whoever runs the service learns it from the log, not from those whom it keeps out.
  expect(log.mock.lastCall).toEqual([expect.stringContaining('codes by SMS: 短信未开通')])
  minuteLater()
  send.mockRejectedValueOnce(new Error('no answer'))
  expect([await ask(), await isGood(code), await isGood(send.mock.lastCall![0].code!)]).toEqual(['系统繁忙，请稍后再试', false, true])
  log.mockRestore()
})

test('a picture riddle is good for one SMS', async () => {
  const mobile = '13900000004'
  const solved = await riddle()
  await shop.call('/send/sms', { ...solved, mobile, event: 'register' })
  expect((await shop.reply('/send/sms', { ...solved, mobile, event: 'register' })).msg).toBe('图形验证码不正确，请重新输入')
})

test('five wrong tries end a code, and shut nobody out who asks for the next or sits elsewhere', async () => {
  const mobile = '13900000011'
  const check = async (code: string, from = '203.0.113.7') =>
    (await shop.reply('/check/verification', { mobile, code, scene: 'register' }, { 'x-forwarded-for': from })).msg
  const code = await codeFor(mobile, 'register')
  for (let n = 0; n < 5; n++) expect(await check('wrong')).toBe('验证码错误或已过期')
  expect(await check(code)).toBe('验证码已失效，请重新获取')
  expect(await check(code, '203.0.113.8')).toBe('')

  for (let n = 0; n < 5; n++) await check('wrong')
  minuteLater()
  await shop.call('/send/sms', { ...(await riddle()), mobile, event: 'register' }, { 'x-forwarded-for': '203.0.113.7' })
  expect(await check('wrong')).toBe('验证码错误或已过期')
})

test('a number gets only so many SMS in ten minutes, and in a day', async () => {
  const mobile = '13900000012'
  const ask = async (from: string) => {
    minuteLater()
    return (await shop.reply('/send/sms', { ...(await riddle()), mobile, event: 'register' }, { 'x-forwarded-for': from })).msg
  }
  for (const place of [1, 2, 3, 4]) {
    for (let n = 0; n < 5; n++) expect(await ask(`203.0.113.${place}`)).toBe('')
    expect(await ask(`203.0.113.${place}`)).toBe('操作过于频繁，请稍后再试')
  }
  expect(await ask('203.0.113.9')).toBe('今天获取验证码的次数过多，请明天再试')
  time += day
  expect(await ask('203.0.113.9')).toBe('')
})

const signInFrom = (address: string) => async (account: string, password: string) =>
  (await shop.reply('/login/password', { account, password }, { ...asNobody, 'x-forwarded-for': address })).msg

test('who guesses at a password locks out himself, not its owner, nor others beside him', async () => {
  const owner = '13900000013'
  const colleague = '13900000014'
  await Promise.all([owner, colleague].map(register))
  const script = signInFrom('203.0.113.21')
  await Promise.all(Array.from({ length: 12 }, () => script(owner, 'guess')))
  expect(await script(owner, 'flowers')).toBe('操作过于频繁，请稍后再试')
  expect([await script(colleague, 'flowers'), await signInFrom('203.0.113.22')(owner, 'flowers')]).toEqual(['', ''])
})

test('whoever goes through many accounts is stopped; an account still opens where it was last open', async () => {
  const owner = '13900000017'
  await register(owner)
  const [home, script] = [signInFrom('203.0.113.40'), signInFrom('203.0.113.41')]
  expect(await home(owner, 'flowers')).toBe('')
  const guess = (from: typeof home, times: number) => Promise.all(Array.from({ length: times }, (_, n) => from(`shop-${n}`, 'flowers')))
  await guess(script, 29)
  // Who knows his password does not count.
  for (const account of ['13900000013', '13900000014']) expect(await script(account, 'flowers')).toBe('')
  await Promise.all([guess(script, 1), guess(home, 30)])
  const tooOften = '操作过于频繁，请稍后再试'
  expect([await script(owner, 'flowers'), await home('13900000013', 'flowers')]).toEqual([tooOften, tooOften])
  // Ten strangers have tried ten times each.
  const [{ id } = { id: 0 }] = await db.select().from(admin).where(eq(admin.mobile, owner))
  await db.insert(attempts).values({ key: passwordOf(id), count: 100, until: new Date(time + 600_000) })
  expect([await signInFrom('203.0.113.60')(owner, 'flowers'), await home(owner, 'flowers')]).toEqual([tooOften, ''])
})

test.each(['123456', '88888888', 'Abc123', '876543', '520520', 'flowers'])('%s as a password', async password => {
  const { msg } = await shop.reply('/register', { ...form, password, mobile: '13900000018', code: '000000' }, asNobody)
  expect(msg).toBe(password === 'flowers' ? '验证码错误或已过期' : '密码过于简单，请换一个')
})

test('signing out ends the token', async () => {
  const { token } = await register('13900000015')
  await shop.call('/login/out', undefined, { apitoken: token, storeid: '' })
  expect(await signedIn(token)).toBe(false)
})

test('a forgotten password is replaced, and whoever used it is signed out', async () => {
  const mobile = '13900000005'
  const { token } = await register(mobile)
  await Promise.all(Array.from({ length: 11 }, () => signIn(mobile, 'forgotten')))
  const sent = { mobile, code: await codeFor(mobile, 'resetpwd'), password: 'renewed' }
  expect((await shop.reply('/retrieve/password', { ...sent, confirm_password: 'other' }, asNobody)).msg).toBe('两次输入不一致')
  await shop.call('/retrieve/password', { ...sent, confirm_password: 'renewed' }, asNobody)
  expect(await signedIn(token)).toBe(false)
  expect((await signIn(mobile, 'renewed')).code).toBe(0)

  expect((await shop.reply('/send/sms', { ...(await riddle()), mobile: '13900000099', event: 'resetpwd' })).msg).toBe('该手机号尚未注册')
})

test('a new number replaces the old one for signing in, and is the store’s when the administrator moves', async () => {
  const { token, data } = await register('13900000006')
  const me = { apitoken: token, storeid: '' }
  const mobile = '13900000007'
  const code = await codeFor(mobile, 'changemobile')
  expect((await shop.reply('/edit/mobile', { password: 'wrong', mobile, code }, me)).msg).toBe('密码错误')
  await shop.call('/edit/mobile', { password: 'flowers', mobile, code }, me)
  // The same post again, after a lost reply.
  await shop.call('/edit/mobile', { password: 'flowers', mobile, code }, me)

  expect((await signIn('13900000006', 'flowers')).msg).toBe('用户不存在')
  expect((await signIn(mobile, 'flowers')).data.data.default_store).toMatchObject({ id: data.default_store.id, mobile })
  expect((await shop.reply('/checkStoreMobile', { mobile })).code).toBe(-1)
  expect((await shop.reply('/checkStoreMobile', { mobile }, me)).code).toBe(0)
  expect((await shop.reply('/checkStoreMobile', { mobile: '13900000006' })).code).toBe(0)
})

test('binding a phone names the store for its administrator; an operator changes only his own number', async () => {
  const sent = { nickname: '新名字', avatar: '' }
  const storeNow = async () => (await db.select().from(store).where(eq(store.id, shop.store)))[0]
  const operator = await shop.operator()
  await operator.call('/bind/mobile', { ...sent, mobile: '13900000008', code: await codeFor('13900000008', 'bind') })
  expect(await storeNow()).toMatchObject({ nickname: '测试店', mobile: '13800000000' })

  const code = await codeFor('13900000009', 'bind')
  await shop.call('/check/verification', { mobile: '13900000009', code, scene: 'bind' })
  await shop.call('/bind/mobile', { ...sent, mobile: '13900000009', code })
  expect(await storeNow()).toMatchObject({ nickname: '新名字', mobile: '13900000009' })

  // From now on it takes the password.
  const next = { ...sent, mobile: '13900000016', code: await codeFor('13900000016', 'bind') }
  expect((await shop.reply('/bind/mobile', next)).msg).toContain('已绑定手机号')
})

test('a new password ends every sign-in but this one', async () => {
  const mobile = '13900000010'
  const here = (await register(mobile)).token
  const elsewhere = (await signIn(mobile, 'flowers')).data.token
  const sent = { old_password: 'flowers', password: 'gardens', confirm_password: 'gardens' }
  await shop.call('/edit/password', sent, { apitoken: here, storeid: '' })
  expect([await signedIn(here), await signedIn(elsewhere)]).toEqual([true, false])
  expect((await signIn(mobile, 'gardens')).code).toBe(0)
})

test('the trade is chosen by whoever comes first, and changed by those who keep the store’s data', async () => {
  await db.update(store).set({ industry_id: 0 }).where(eq(store.id, shop.store))
  const operator = await shop.operator()
  await operator.call('/industry/update', { id: 5 })
  expect((await operator.reply('/industry/update', { id: 6 })).msg).toBe('您无此权限')
  await (await shop.operator('shopInfo')).call('/industry/update', { id: 6 })
  expect((await shop.reply('/industry/update', { id: 99 })).msg).toBe('请选择行业')
})
