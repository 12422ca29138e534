import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import BatchCard from '@/pages/tabbar/home/MemberConsumption/batchCard.vue'
import BatchBill from '@/pages/tabbar/home/MemberConsumption/batchCarrdMemberConsumptiont.vue'
import { screens, topScreen } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import type { LineStaff } from '@/staff/lineStaff'

const answer = (data: unknown) => Promise.resolve({ data: { code: 0, msg: '', data } }) as never
const list = Array.from({ length: 45 }, (_, n) => ({ id: n + 1, name: `学员${n + 1}号` }))
const search = [...'abcde']
  .map(key => ({ key, name: key, value: { 1: key } }))
  .concat({ key: 'user_level', name: '会员等级', value: { 1: '钢琴班' } })
vi.spyOn(ApiCatalogue, 'users').mockImplementation(() => answer({ list, total: 45, current_page: 2, last_page: 2, search }))
const cards = vi.spyOn(ApiCatalogue, 'usersCard').mockImplementation(() => answer({ list: [], user: {}, total: 0 }))

test('the first 30 are ticked at once, others one by one; a filter lets go of all', async () => {
  storage.set('industry_id', 10)
  const { element, text, tap } = show(BatchCard)
  await vi.waitFor(() => expect(text()).toContain('学员45号'))
  const all = [...element.querySelectorAll<HTMLElement>('[role=checkbox]')].find(one => one.textContent === '全选')!
  expect(text()).toContain('总计45位单次最多支持30位学员同时扣卡')

  all.click()
  await nextTick()
  expect(text()).toContain('批量扣卡（30位）')
  tap('学员40号')
  await nextTick()
  all.click()
  await nextTick()
  expect(text()).toContain('批量扣卡（1位）')
  tap('批量扣卡')
  await vi.waitFor(() => expect(screens.at(-1)!.path).toContain('ConsumptioncardSelcet'))
  expect(cards).toHaveBeenCalledExactlyOnceWith({ users_id: 40, page: 1, limit: 999 })

  tap('筛选')
  await nextTick()
  expect(element.querySelector('.groups')!.textContent).toBe('学员标签/班级钢琴班')
  tap('钢琴班')
  tap('确定')
  await vi.waitFor(() => expect(text()).not.toContain('位）'))
})

test('whoever is signed in serves the class, unless he unticks himself', async () => {
  storage.set('tokenInfoStaffId', { id: 9, name: '何秀兰', job_id: null })
  vi.spyOn(ApiCatalogue, 'productSetgoodsInfo').mockReturnValue(answer([]))
  const { text, tap } = show(BatchBill, {}, undefined, {
    userIds: JSON.stringify(list.slice(0, 2)),
    shopList: JSON.stringify([{ id: 1, name: '钢琴课', price: '80.00', number: 1, staff: [] }]),
  })
  const bill = topScreen()!.state as { PerformanceList: LineStaff[]; getorder: (dropped: LineStaff[]) => void }
  expect(text()).toMatch(/何秀兰 :.*元（每位会员）/)
  tap('业绩员工')
  const ticked = JSON.parse(String(topScreen()!.query.cardList)) as LineStaff[]
  bill.PerformanceList = [{ id: 7, name: '苏晴' }]
  bill.getorder(ticked)
  await nextTick()
  expect(text()).toContain('苏晴 :')
  expect(text()).not.toContain('何秀兰')
})
