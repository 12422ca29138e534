import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import Repayment from '@/pages/tabbar/home/MemberConsumption/repayment.vue'
import * as feedback from '@/platform/feedback'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'

const answer = (data: unknown, code = 0, msg = '') => Promise.resolve({ data: { code, msg, data } }) as never
const methods = [5, 1, 4, 10].map(id => ({ id, name: `方式${id}`, img: '' }))
vi.spyOn(ApiCatalogue, 'usersinfo').mockImplementation(() => answer({ user: { id: 7, name: '王芳', arrears: '100.00' } }))
vi.spyOn(ApiCatalogue, 'paymentmethod').mockImplementation(() => answer({ payment: methods }))
const post = vi.spyOn(ApiCatalogue, 'usersrepayment')

beforeEach(() => {
  storage.set('is_admin', 1)
  post.mockReset().mockImplementation(() => answer({ id: 1 }))
})

async function repay(money: string, required: boolean) {
  storage.set('payment_method_open', required)
  const details = vi.fn()
  const toast = vi.spyOn(feedback, 'toast').mockReset()
  const shown = show(Repayment, {}, { details }, { id: 7 })
  await vi.waitFor(() => expect(shown.text()).toContain('欠款金额:100.00'))
  const field = shown.element.querySelector('input')!
  field.value = money
  field.dispatchEvent(new Event('input'))
  await nextTick()
  shown.tap('确定')
  await nextTick()
  return { ...shown, field, details, messages: () => toast.mock.calls.map(([text]) => text) }
}

test('nobody pays back more than he owes', async () => {
  const { field, messages } = await repay('150', false)
  expect([messages(), field.value, post.mock.calls.length]).toEqual([['已超过欠款金额'], '', 0])
})

test('what he has paid back at another phone is seen after the refusal', async () => {
  post.mockImplementationOnce(() => {
    vi.mocked(ApiCatalogue.usersinfo).mockImplementationOnce(() => answer({ user: { id: 7, name: '王芳', arrears: '40.00' } }))
    return answer(null, -1, '已超过欠款金额')
  })
  const { text } = await repay('80', false)
  await vi.waitFor(() => expect(text()).toContain('欠款金额:40.00'))
})

test('without a method the amount is booked at once; a refusal is told, and the next tap books it', async () => {
  post.mockImplementationOnce(() => answer(null, -1, '系统繁忙'))
  const { tap, messages, details } = await repay('100', false)
  await vi.waitFor(() => expect(messages()).toEqual(['系统繁忙']))
  tap('确定')
  await vi.waitFor(() => expect(details).toHaveBeenCalledExactlyOnceWith(7))
  expect(post.mock.lastCall![0]).toEqual({ users_id: 7, money: '100', remark: '' })
  expect(post.mock.calls[0]![1]).toEqual(post.mock.calls[1]![1])
})

test('where a method is required it is asked for, and debts are none', async () => {
  await repay('30.50', true)
  const sheet = () => [...document.querySelectorAll('[role=radiogroup]')].at(-1)
  await vi.waitFor(() => expect(sheet()?.textContent!.match(/方式\d+/g)).toEqual(['方式1', '方式4']))
  expect(post).not.toHaveBeenCalled()
  const confirm = [...document.querySelectorAll<HTMLElement>('.methods button')].filter(one => one.textContent!.trim() === '确定').at(-1)!
  confirm.click()
  confirm.click()
  expect(post.mock.calls.map(([sent]) => sent)).toEqual([
    { users_id: 7, money: '30.50', remark: '', payment_method: '[{"id":1,"money":"30.50"}]' },
  ])
})
