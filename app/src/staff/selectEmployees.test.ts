import { beforeEach, expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import type { LineStaff } from './lineStaff'
import selectEmployees from './selectEmployees.vue'

const everybody = [
  { id: 1, name: '周敏', checked: true },
  { id: 2, name: '王芳' },
]

function chooser(props: { carType?: number | string; list?: LineStaff[]; EmployeesList?: typeof everybody } = {}) {
  const setCurr = vi.fn()
  const setorder = vi.fn()
  const list = reactive(props.list ?? [{ id: 1, name: '周敏', job: { name: '美容师' }, money: '12.50', is_zd: 1 }])
  return {
    list,
    setCurr,
    setorder,
    ...show(selectEmployees, { EmployeesList: everybody, ...props, list, onSetCurr: setCurr, onSetorder: setorder }),
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  storage.set('is_admin', 1)
  storage.set('zd_commission_switch', true)
  storage.set('self_add_commission', 1)
})

test.each([
  // card, whether he was asked for, whether he worked alone
  ['', true, true],
  ['2', false, false],
  [2, false, false],
  [5, true, false],
])('a bill of kind %s offers the choices of its kind', (carType, asked, alone) => {
  const { text } = chooser({ carType })
  expect([text().includes('是否指定'), text().includes('独立完成奖励')]).toEqual([asked, alone])
})

test('choices and amounts go into the record of the line', () => {
  const { list, element, setorder, tap } = chooser()
  expect(element.querySelector('[aria-checked=true]')!.textContent).toBe('是')
  tap('否')
  expect([list[0]!.is_zd, setorder.mock.calls.length]).toEqual(['0', 1])
  const amount = element.querySelector<HTMLInputElement>('label .box')!
  amount.value = '20'
  amount.dispatchEvent(new Event('input'))
  expect([list[0]!.money, setorder.mock.calls.length, amount.readOnly]).toEqual(['20', 1, false])
  amount.dispatchEvent(new Event('change'))
  expect(list[0]!.money).toBe('20.00')
})

test('amounts are fixed for whoever may not change them', () => {
  storage.set('is_admin', 0)
  expect(chooser().element.querySelector<HTMLInputElement>('label .box')!.readOnly).toBe(true)
})

test('a tap names the employee; another on him right after it does not count', () => {
  const { setCurr, tap } = chooser()
  tap('王芳')
  tap('周敏')
  tap('王芳')
  expect(setCurr.mock.calls).toEqual([[{ index: 1 }], [{ index: 0 }]])
})

test('says what to do when nobody is there, or nobody is chosen', () => {
  expect(chooser({ EmployeesList: [], list: [] }).text()).toBe('暂无员工信息，请在“员工管理”添加。')
  expect(chooser({ list: [] }).text()).toContain('请点击上方员工头像添加业绩员工')
})
