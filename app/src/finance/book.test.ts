import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import Book from '@/pages/tabbar/home/PaymentManagement/PaymentManagement.vue'
import { topScreen } from '@/platform/stack'
import { show } from '@/platform/testing'

test('the filter goes out with "全部" alone, the handler with every period, and the screen says so', async () => {
  const expend = vi
    .spyOn(ApiCatalogue, 'expend')
    .mockResolvedValue({ data: { code: 0, msg: '', data: { list: [], total: 0, current_page: 1, total_money: '0.00' } } })
  const { element } = show(Book)
  const tap = async (title: string) => {
    await new Promise(resolve => setTimeout(resolve))
    ;[...element.querySelectorAll<HTMLElement>('[role=tab]')].find(tab => tab.textContent === title)!.click()
    return expend.mock.lastCall![0]
  }
  const said = () => /已筛选：(.*?)(?=共)/.exec(element.textContent!)?.[1]!.trim()
  const page = { page: 1, limit: 30 }
  expect(await tap('全部')).toEqual({
    ...page,
    time_type: 5,
    project_id: '',
    pay_id: '',
    start_time: '2000-01-01',
    end_time: '2200-12-01',
    staff: '',
  })
  expect(said()).toBeUndefined()
  Object.assign(topScreen()!.state!, { project_id: 7, start_time: '', end_time: '2027-01-10', staff: '程蕾' })
  expect(await tap('全部')).toEqual({
    ...page,
    time_type: 5,
    project_id: 7,
    pay_id: '',
    start_time: '',
    end_time: '2027-01-10',
    staff: '程蕾',
  })
  await nextTick()
  expect(said()).toBe('至 2027-01-10，经手人程蕾，所选支出项目')
  expect(await tap('昨天')).toEqual({ ...page, time_type: 2, staff: '程蕾' })
  await nextTick()
  expect(said()).toBe('经手人程蕾')
})
