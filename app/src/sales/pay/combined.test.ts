import type { PaymentLine } from '@velmora/contract/sales/payment'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import CombinedPayment from '@/pages/tabbar/home/Chainmanagement/CombinedPayment.vue'
import * as feedback from '@/platform/feedback'
import { screens } from '@/platform/stack'
import { show } from '@/platform/testing'

/** A bill of 100.00 that is being split. */
async function splitting(before: PaymentLine[] = []) {
  const payment = [1, 2, 3, 4, 5, 6, 10].map(id => ({ id, name: `${id}`, img: '' }))
  vi.spyOn(ApiCatalogue, 'paymentmethod').mockResolvedValue({ data: { code: 0, msg: '', data: { payment: payment as never } } })
  const toast = vi.spyOn(feedback, 'toast').mockReset()
  const getPost = vi.fn()
  const { element, tap } = show(CombinedPayment, {}, { getPost }, { money: '100', parts: JSON.stringify(before) })
  await vi.waitFor(() => expect(element.querySelector('input')).not.toBeNull())
  const fields = [...element.querySelectorAll('input')]
  const type = async (place: number, text: string) => {
    fields[place]!.value = text
    fields[place]!.dispatchEvent(new Event('input'))
    await nextTick()
  }
  const enter = async (place: number) => {
    fields[place]!.dispatchEvent(new Event('focus'))
    await nextTick()
    return fields[place]!.value
  }
  const open = () => fields.filter(({ disabled }) => !disabled).length
  return { fields, type, enter, open, getPost, toast, confirm: () => tap('确定') }
}

test('the second method gets the rest, no third one can join, and the bill gets both parts', async () => {
  const { fields, type, enter, open, getPost, confirm } = await splitting()
  expect(fields.length).toBe(5)
  await type(0, '30')
  expect([await enter(1), open()]).toEqual(['70.00', 2])
  await type(1, '')
  expect([open(), await enter(3)]).toEqual([5, '70.00'])
  confirm()
  expect(getPost).toHaveBeenCalledExactlyOnceWith([
    { id: 1, money: '30' },
    { id: 4, money: '70.00' },
  ])
  expect(screens.length).toBe(1)
})

test('whoever has split the bill before it changed finds that: the second part has what the first one leaves now', async () => {
  const { fields } = await splitting([
    { id: 3, money: '30' },
    { id: 1, money: '50.00' },
  ])
  expect(fields.map(({ value }) => value)).toEqual(['70.00', '', '30', '', ''])
})

test.each([
  ['less', '30', '60'],
  ['more', '110', '-10.00'],
])('parts that come to %s are not handed on', async (_, first, second) => {
  const { type, enter, getPost, toast, confirm } = await splitting()
  await type(0, first)
  if (second.startsWith('-')) expect(await enter(1)).toBe(second)
  else await type(1, second)
  confirm()
  expect(toast).toHaveBeenCalledWith('请重新输入金额')
  expect([getPost.mock.calls.length, screens.length]).toEqual([0, 2])
})
