import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import MassSms from '@/pages/tabbar/home/Chainmanagement/sms/aMass.vue'
import Hub from '@/pages/tabbar/home/Chainmanagement/sms/sms.vue'
import ChooseMembers from '@/pages/tabbar/home/Chainmanagement/sms/user.vue'
import { topScreen } from '@/platform/stack'
import { show } from '@/platform/testing'

const answer = (data: unknown, code = 0, msg = '') => Promise.resolve({ data: { code, msg, data } }) as never
const list = [12, 13, 14].map(id => ({ id, name: `会员${id}号` }))
vi.spyOn(ApiCatalogue, 'users').mockImplementation(() => answer({ list, total: 150, current_page: 1, search: [] }))

test('a switch that is refused goes back, and another time holds', async () => {
  vi.spyOn(ApiCatalogue, 'personalinfo').mockImplementation(() => answer({ info: { sms_number: 12, sms_send2: 1, consume_sms_notify: 2 } }))
  const profile = vi.spyOn(ApiCatalogue, 'profile').mockImplementation(() => answer(null, -1, '您无此权限'))
  const { element, text } = show(Hub)
  await vi.waitFor(() => expect(text()).toContain('短信余量12'))
  const purchases = element.querySelector<HTMLElement>('[aria-label=消费通知]')!
  const isOn = () => purchases.getAttribute('aria-checked')

  purchases.click()
  await nextTick()
  expect(isOn()).toBe('true')
  await vi.waitFor(() => expect(isOn()).toBe('false'))
  expect(document.body.textContent).toContain('您无此权限')
  profile.mockImplementation(() => answer(null))
  purchases.click()
  await vi.waitFor(() => expect(document.body.textContent).toContain('修改成功'))
  expect(isOn()).toBe('true')
  expect(profile).toHaveBeenLastCalledWith({ sms_send2: 1, consume_sms_notify: 1 })
})

test('a mass SMS counts whom it reaches, and forgets those whom it no longer asks for', async () => {
  const signatures = [
    { status: 2, signature: '悦容美容' },
    { status: 3, signature: '悦容' },
  ]
  vi.spyOn(ApiCatalogue, 'smssignaturelist').mockImplementation(() => answer(signatures))
  const send = vi.spyOn(ApiCatalogue, 'batchsend').mockImplementation(() => answer(null, -1, '您的短信包剩余不足，请购买后重试'))
  const { element, text, tap } = show(MassSms)
  await vi.waitFor(() => expect(text()).toContain('13字预估条数：150条'))
  const field = element.querySelector<HTMLTextAreaElement>('[placeholder=请输入短信内容]')!
  field.value = ` ${'春'.repeat(58)}`
  field.dispatchEvent(new Event('input'))
  await vi.waitFor(() => expect(text()).toContain('72字预估条数：300条'))

  tap('部分')
  await vi.waitFor(() => expect(text()).toContain('预估条数：0条'))
  Object.assign(topScreen()!.state!, { user_ids: [15, 12], people_number: 2 })
  await vi.waitFor(() => expect(text()).toContain('预估条数：4条'))
  const sent = { content: field.value, autograph: '悦容美容' }
  tap('确定群发')
  await vi.waitFor(() => expect(send).toHaveBeenLastCalledWith({ ...sent, type: 2, user_ids: '15,12' }, expect.anything()))
  await vi.waitFor(() => expect(document.body.textContent).toContain('您的短信包剩余不足'))

  tap('全部')
  await nextTick()
  tap('确定群发')
  await vi.waitFor(() => expect(send).toHaveBeenLastCalledWith({ ...sent, type: 1, user_ids: '' }, expect.anything()))
  await vi.waitFor(() => expect(element.querySelector('.van-button--loading')).toBeNull())
  tap('部分')
  await nextTick()
  tap('确定群发')
  await vi.waitFor(() => expect(document.body.textContent).toContain('请选择会员'))
  expect(send).toHaveBeenCalledTimes(2)
})

test('members stay chosen who are not on the page, in the order in which they were ticked', async () => {
  const beneath = { user_ids: [], people_number: 0 }
  const { text, tap } = show(ChooseMembers, {}, beneath, { list: '[99,13]' })
  await vi.waitFor(() => expect(text()).toContain('会员14号'))
  tap('会员14号')
  tap('会员13号')
  tap('会员12号')
  tap('确定')
  expect(beneath).toEqual({ user_ids: [99, 14, 12], people_number: 3 })
})
