import { beforeEach, expect, test, vi } from 'vitest'
import { screens } from '@/platform/stack'
import { show } from '@/platform/testing'
import DateFilter from './DateFilter.vue'
import DateSelector from './dateSelector/dateSelector.vue'

const lastToast = () => document.querySelector('.van-toast__text')?.textContent

/** Lets the screen follow. Vue takes no notice of a tap in the very moment in which a control appeared. */
async function settle() {
  await new Promise(resolve => setTimeout(resolve))
  vi.setSystemTime(Date.now() + 1000)
}

beforeEach(() => void vi.useFakeTimers({ now: new Date('2027-05-10T12:00:00'), toFake: ['Date'] }))

test('a range is chosen from start to end, never backwards', async () => {
  const [onSubmit, onCancel] = [vi.fn(), vi.fn()]
  const screen = show(DateSelector, { onOnSubmit: onSubmit, onOncancel: onCancel })
  const tap = async (...texts: string[]) => {
    for (const text of texts) await settle().then(() => screen.tap(text))
    await settle()
  }
  await tap('确定')
  expect(lastToast()).toBe('请选择开始时间')
  await tap('开始时间', '确定')
  expect(lastToast()).toBe('请选择结束时间')
  await tap('结束时间', '9日', '确定')
  expect(lastToast()).toBe('结束时间不能小于开始时间')
  await tap('11日', '确定')
  expect(onSubmit.mock.calls).toEqual([[{ startDate: '2027-05-10', endDate: '2027-05-11' }]])
  await tap('取消')
  expect([onCancel.mock.calls.length, screen.text()]).toEqual([1, '开始时间 至 结束时间取消确定'])
})

test('a filter hands its range to the list beneath, which loads again', async () => {
  const [load, apply] = [vi.fn(), vi.fn()]
  const { element } = show(DateFilter, { twoDays: true, onApply: apply }, { load })
  const choose = async (field: string, day: string) => {
    element.querySelector<HTMLElement>(`[placeholder=${field}]`)!.click()
    await settle()
    const wheel = [...element.querySelectorAll('.van-popup')].find(popup => popup.textContent!.includes(field))!
    ;[...wheel.querySelectorAll<HTMLElement>('li')].find(item => item.textContent === day)!.click()
    await settle()
    wheel.querySelector<HTMLElement>('.confirm')!.click()
    await settle()
  }
  const confirm = async () => {
    element.querySelector('form')!.dispatchEvent(new Event('submit'))
    await settle()
  }
  await settle()
  await choose('开始时间', '10日')
  for (const [day, refusal] of [
    ['9日', '结束时间不可小于开始时间'],
    ['10日', '结束时间不可和开始时间为同一天'],
  ] as const) {
    await choose('结束时间', day)
    await confirm()
    expect(lastToast()).toBe(refusal)
  }
  expect(apply).not.toHaveBeenCalled()
  await choose('结束时间', '12日')
  await confirm()
  expect(apply.mock.calls).toEqual([[{ start_time: '2027-05-10', end_time: '2027-05-12' }]])
  expect(load.mock.calls).toEqual([[{ page: 1, limit: 30 }]])
  expect(screens).toHaveLength(1)
})
