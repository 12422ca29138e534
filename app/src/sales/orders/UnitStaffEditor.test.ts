import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import * as dialogs from '@/platform/dialogs'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import UnitStaffEditor from './UnitStaffEditor.vue'

const asked = vi.spyOn(dialogs, 'confirmed')

beforeEach(() => {
  storage.set('is_admin', 1)
  asked.mockReset()
  vi.spyOn(ApiCatalogue, 'staff').mockResolvedValue({ data: { code: 0, msg: '', data: { all: [] } } } as never)
})

test.each([
  // what is typed, the small button tapped or not, what the question is answered with: the price that counts
  ['80', false, true, '80.00'],
  ['80', false, false, '98.00'],
  ['80', true, undefined, '80.00'],
  ['98', false, undefined, '98.00'],
  ['', true, undefined, '98.00'],
])('a price typed as "%s" is not lost unseen (%s, %s)', async (typed, confirms, answer, price) => {
  asked.mockResolvedValue(answer!)
  const done = vi.fn()
  const unit = { price: '98.00', typed: 0, staffs: [] }
  const { element, tap } = show(UnitStaffEditor, { item: { name: '打蜡' }, unit, anyPrice: true, preview: async () => [], onDone: done })
  const field = element.querySelector('input')!
  field.value = typed
  field.dispatchEvent(new Event('input'))
  await nextTick()
  if (confirms) tap('确定')
  await vi.waitFor(() => {
    // Not while it reckons who earns what.
    if (!done.mock.calls.length) element.querySelector<HTMLElement>('.foot button')!.click()
    expect(done).toHaveBeenCalledExactlyOnceWith({ price, typed: price === '80.00' ? 1 : 0, staffs: [] })
  })
  expect(asked).toHaveBeenCalledTimes(answer === undefined ? 0 : 1)
})

test.each([
  // the amount that stood there, whether it was typed, and what is left of it once the item costs nothing
  ['12.00', 0, '0.00'],
  ['20.00', 1, '20.00'],
])('of a free item, %s (typed: %s) leaves %s', async (money, typed, stays) => {
  const earns = (money: string) => ({
    staff_id: 1,
    id: 1,
    name: '王',
    is_zd: 0,
    self: 0,
    money,
    typed,
    commission: { name: '王', money, achievement: '0.00' },
  })
  vi.mocked(ApiCatalogue.staff).mockResolvedValue({ data: { code: 0, msg: '', data: { all: [{ id: 1, name: '王' }] } } } as never)
  const done = vi.fn()
  const unit = { price: '120.00', typed: 0, staffs: [earns(money)] }
  const preview = vi.fn(async () => [earns('0.00')])
  const { element, tap } = show(UnitStaffEditor, { item: { name: '刹车片更换' }, unit, anyPrice: true, preview, onDone: done })
  const field = element.querySelector('input')!
  field.value = '0'
  field.dispatchEvent(new Event('input'))
  await nextTick()
  tap('确定')
  await nextTick()
  await vi.waitFor(() => {
    if (!done.mock.calls.length) element.querySelector<HTMLElement>('.foot button')!.click()
    expect(done).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({ price: '0.00', staffs: [expect.objectContaining({ money: stays, typed })] }),
    )
  })
  expect(preview).toHaveBeenCalledTimes(1)
})

test('whoever shared an item with a colleague who has been deleted earns all of it', async () => {
  const earns = (id: number, money: string) => ({ staff_id: id, is_zd: 0, typed: 0, commission: { name: '', money, achievement: '0.00' } })
  vi.mocked(ApiCatalogue.staff).mockResolvedValue({ data: { code: 0, msg: '', data: { all: [{ id: 1, name: '王' }] } } } as never)
  const unit = { price: '980.00', typed: 0, staffs: [earns(1, '49.00'), earns(2, '49.00')] }
  const preview = async () => [earns(1, '98.00')]
  const { element } = show(UnitStaffEditor, { item: { name: '前挡贴膜' }, unit, preview })
  await vi.waitFor(() => expect([...element.querySelectorAll('input')].map(({ value }) => value)).toContain('98.00'))
})
