import type { MemberCardItem } from '@velmora/contract/members/cards'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { ApiCatalogue, ScanPayApi } from '@/api/catalogue'
import BillPictures from '@/pages/tabbar/home/MemberConsumption/addProblems.vue'
import MemberConsumptiontwo from '@/pages/tabbar/home/MemberConsumption/MemberConsumptiontwo.vue'
import * as dialogs from '@/platform/dialogs'
import * as feedback from '@/platform/feedback'
import { topScreen } from '@/platform/stack'
import { show } from '@/platform/testing'
import { useConsent, type Consent } from './useConsent'
import type { useCountDeduction } from './useCountDeduction'

const answer = (data: unknown = null, code = 0, msg = '') => Promise.resolve({ data: { code, msg, data } }) as never
const toast = vi.spyOn(feedback, 'toast')
beforeEach(() => void toast.mockReset())

const line = (id: number, overrides: Partial<MemberCardItem> = {}) =>
  ({
    id,
    product: { id: id * 10, name: `${id}`, price: '80.00' },
    number: 2,
    number_type: 1,
    user_card_id: 5,
    ...overrides,
  }) as MemberCardItem

/** A card with two items that is about to be deducted from. */
async function deduction(card: object, lines: MemberCardItem[]) {
  const info = { id: 5, surplus_number: 9, end_time: 0, card: { name: '卡' }, products: lines, ...card }
  vi.spyOn(ApiCatalogue, 'usersCardInfo').mockReturnValue(answer({ info }))
  vi.spyOn(ApiCatalogue, 'usersinfo').mockReturnValue(answer({ user: { id: 7, name: '王芳', car_numbers: '' } }))
  vi.spyOn(ApiCatalogue, 'susersvusersv').mockReturnValue(answer({ url: '' }))
  vi.spyOn(ApiCatalogue, 'paymentmethod').mockReturnValue(answer({ payment: [] }))
  vi.spyOn(ScanPayApi, 'paymentDeposits').mockReturnValue(answer({ list: [], awaited: [] }))
  vi.spyOn(ApiCatalogue, 'productSetgoodsInfo').mockReturnValue(answer(null, -1))
  const posts = vi
    .spyOn(ApiCatalogue, 'usersrecordconsume')
    .mockReset()
    .mockReturnValue(answer({ id: 3 }))
  const screen = show(MemberConsumptiontwo, {}, undefined, { id: 7, item: info })
  const page = topScreen()!.state as ReturnType<typeof useCountDeduction>
  await vi.waitFor(() => expect(page.list.length).toBe(lines.length))
  const count = async (place: number, wanted: number | string) => {
    await page.count(page.list[place]!, wanted)
    return page.list.map(({ numberadd }) => numberadd)
  }
  return { ...screen, page, count, posts }
}

const words = () => toast.mock.calls.map(([text]) => text)

test.each([
  // card                                       taken   one more     typed
  ['any item, 3 in all', { card_type: 7, surplus_number: 3 }, {}, 2, [2, 1], [2, 0], '剩余次数不足'],
  ['2 of each', { card_type: 1 }, {}, 2, [2, 1], [2, 0], '剩余次数不足'],
  ['without limit', { card_type: 5 }, { number_type: 2 as const }, 7, [8, 1], [8, 9], ''],
  ['without limit, but over', { card_type: 3, end_time: 5 }, { number_type: 2 as const }, 0, [0, 0], [0, 0], '时长卡已到期'],
])('a card: %s', async (_, card, more, first, afterStep, afterTyping, refusal) => {
  const { page, count } = await deduction(card, [line(1, more), line(2, more)])
  page.list[0]!.numberadd = first
  if (refusal !== '时长卡已到期') page.list[1]!.numberadd = 1
  expect(await count(0, first + 1)).toEqual(afterStep)
  expect(await count(1, '9')).toEqual(afterTyping)
  expect(new Set(words())).toEqual(new Set(refusal ? [refusal] : []))
})

test('what another phone has taken meanwhile can be counted down to what it left', async () => {
  const { page, count } = await deduction({ card_type: 1 }, [line(1, { number: 7 })])
  await count(0, 7)
  page.list[0]!.number = 4
  expect(await count(0, 6)).toEqual([6])
  expect(await count(0, 7)).toEqual([6])
})

test('a box set that is used up is closed after its bill; should that fail, it alone is tried again', async () => {
  const { page, count, tap, posts } = await deduction({ card_type: 5 }, [line(1, { number_type: 2 })])
  tap('确定')
  await vi.waitFor(() => expect(words()).toEqual(['请选择扣次的项目']))
  await count(0, 1)
  page.list[0]!.staff = [{ id: 4, name: '苏晴', is_zd: '1', money: '9' }]
  page.closes = 5
  const closing = vi
    .spyOn(ApiCatalogue, 'userscardclose')
    .mockReturnValueOnce(answer(null, -1, '系统繁忙'))
    .mockReturnValue(answer())
  const again = vi.spyOn(dialogs, 'confirmed').mockResolvedValue(true)
  tap('确定')
  await vi.waitFor(() => expect(words()).toContain('操作成功'))
  expect([posts, closing, again].map(({ mock }) => mock.calls.length)).toEqual([1, 2, 1])
  const [{ users_product, staff_arr }] = posts.mock.calls[0]!
  expect(JSON.parse(users_product)).toEqual([{ id: 1, number: 1, price: '80.00' }])
  expect(JSON.parse(staff_arr!)).toMatchObject([{ product_id: 10, number: 1, staff_id: 4, is_zd: 1, self: 0, money: '9' }])
})

test('a member signs once, and gives his password once, also one that was set meanwhile', async () => {
  let consent!: Consent
  show({ setup: () => ((consent = useConsent(7, () => ({ password_open: 1, is_autograph: 2 }))), () => null) })
  expect([await consent.given(), consent.signing]).toEqual([false, true])
  consent.autograph = 'data:'
  expect(await consent.given()).toBe(true)

  await consent.checkReply(answer({ reason: 'password' }, -1, '请先验证扣卡密码'))
  vi.spyOn(ApiCatalogue, 'userscheckpassword')
    .mockReturnValueOnce(answer(null, -1, '密码错误'))
    .mockReturnValue(answer())
  const given = consent.given()
  await consent.check('000000')
  expect([consent.asksPassword, words()]).toEqual([true, ['密码错误']])
  await consent.check('135790')
  expect([await given, consent.asksPassword, await consent.given()]).toEqual([true, false, true])
  await consent.checkReply(answer({ reason: 'password' }, -1))
  const refused = consent.given()
  consent.close()
  expect(await refused).toBe(false)
})

test('a password opens the cards of the member who gave it, of nobody else', async () => {
  const member = ref(1)
  let consent!: Consent
  show({ setup: () => ((consent = useConsent(member, () => ({ password_open: 2 }))), () => null) })
  vi.spyOn(ApiCatalogue, 'userscheckpassword').mockReturnValue(answer())
  void consent.given()
  await consent.check('135790')
  expect(consent.asksPassword).toBe(false)
  member.value = 2
  await nextTick()
  void consent.given()
  expect(consent.asksPassword).toBe(true)
})

test('whoever goes back is asked before what was noted of the treatment is lost', async () => {
  const confirmed = vi.spyOn(dialogs, 'confirmed').mockReset().mockResolvedValue(false)
  const leave = () => topScreen()!.mayLeave!()
  const { page } = await deduction({ card_type: 1 }, [line(1)])
  expect(await leave()).toBe(true)
  page.remark = '左颊泛红'
  expect(await leave()).toBe(false)
  const host: { images?: unknown } = {}
  const pictures = show(BillPictures, {}, host, { images: '[{"url":"/1.jpg"},{"url":"/2.jpg"}]' })
  expect(await leave()).toBe(true)
  pictures.element.querySelector<HTMLElement>('[aria-label=删除图片]')!.click()
  expect(await leave()).toBe(false)
  pictures.tap('确定')
  expect([confirmed.mock.calls.length, host.images]).toEqual([2, [{ fileID: 1, url: '/2.jpg' }]])
})
