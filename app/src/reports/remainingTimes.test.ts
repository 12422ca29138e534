import { expect, test, vi } from 'vitest'
import { RoomReportApi } from '@/api/catalogue'
import RemainingTimes from '@/pages/tabbar/home/Statistics/remainingTimes.vue'
import { show } from '@/platform/testing'

const answer = (data: unknown) => ({ data: { code: 0, msg: '', data } }) as never

test('members come no sooner than the summary above them, which would push them from under the finger', async () => {
  const member = { id: 7, name: '王芳', mobile: '138****5678', avatar: '', cc: 1, num: 4 }
  vi.spyOn(RoomReportApi, 'usersFrequencyList').mockResolvedValue(answer({ data: [member], total: 1, current_page: 1 }))
  vi.spyOn(RoomReportApi, 'usersFrequencyTotal').mockImplementation(
    () => new Promise(resolve => setTimeout(() => resolve(answer({ count: 1, total_num: 4, card1: [], card2: [], card3: [] })), 300)),
  )
  const { text } = show(RemainingTimes)
  const first = await vi.waitFor(() => {
    expect(text()).toContain('王芳')
    return text()
  })
  expect(first).toContain('共1位会员')
})
