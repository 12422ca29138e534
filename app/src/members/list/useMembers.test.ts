import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import PlateResult from '@/pages/tabbar/home/sweepPlate/result/result.vue'
import { show } from '@/platform/testing'
import MemberList from './MemberList.vue'
import { useMembers, type Members } from './useMembers'

const search = [{ key: 'money', name: '储值余额', value: { 2: '100元以下', 1: '无余额' } }]
const users = vi.spyOn(ApiCatalogue, 'users').mockImplementation(
  () =>
    Promise.resolve({
      data: {
        code: 0,
        msg: '',
        data: { list: [], total: 3, current_page: 1, last_page: 1, all_number: 9, card_number: 4, fit_number: 5, search },
      },
    }) as never,
)
/** What was asked last, but for the page. */
const asked = () => {
  const { page: _, limit: __, ...query } = users.mock.lastCall![0] as Record<string, unknown>
  return query
}

test('one quick filter holds at a time, columns until they are changed, and deleted members until something else is chosen', async () => {
  let members!: Members
  const shown = show(defineComponent({ setup: () => ((members = useMembers()), () => h(MemberList, { members, deleted: true })) }))
  await vi.waitFor(() => expect(shown.text()).toContain('总计9位; 办卡会员4位;未办卡会员5位'))
  expect(members.columns).toEqual([
    {
      key: 'money',
      title: '储值余额',
      default: '',
      list: [
        { value: '1', text: '无余额' },
        { value: '2', text: '100元以下' },
      ],
    },
  ])

  shown.tap('欠款会员')
  expect(asked()).toEqual({ name: '', is_arrears: 1 })
  // Who holds a card is counted in the whole store only.
  await vi.waitFor(() => expect(shown.text()).toMatch(/总计3位(?!; 办卡会员)/))
  shown.tap('从未消费')
  expect(asked()).toEqual({ name: '', is_zero: 1 })
  shown.tap('从未消费')
  expect(asked()).toEqual({ name: '' })

  members.filter('is_sleep')
  members.choose({ type: 'column', cancel: true })
  expect(members.quick).toBe('is_sleep')
  members.choose({ type: 'column', confirm: true, data: { money: '2' } })
  expect(asked()).toEqual({ name: '', money: '2' })
  members.name = ' 王芳 '
  void members.search()
  expect(asked()).toEqual({ name: '王芳', money: '2' })
  await vi.waitFor(() => expect(members.columns[0]!.default).toBe('2'))

  members.showDeleted()
  expect(asked()).toEqual({ name: '王芳', money: '2', is_delete: 1 })
  members.choose({ type: 'column', confirm: true, data: { money: '' } })
  expect(asked()).toEqual({ name: '王芳', money: '' })
})

test('among those who share a plate somebody else can be looked for by name', async () => {
  const { element } = show(PlateResult, {}, {}, { searchName: '浙A12345' })
  expect(asked()).toMatchObject({ name: '浙A12345', is_plate: 1 })
  const input = await vi.waitFor(() => element.querySelector('input')!)
  input.value = '王芳'
  input.dispatchEvent(new Event('input'))
  await nextTick()
  element.querySelector<HTMLElement>('.go')!.click()
  expect(asked()).toMatchObject({ name: '王芳', is_plate: 0 })
})
