import { BookingStatus } from '@velmora/contract/bookings/bookings'
import { expect, test, vi } from 'vitest'
import { ApiCatalogue } from '@/api/catalogue'
import Appointmentdetails from '@/pages/tabbar/home/BookingManagement/Appointmentdetails.vue'
import * as dialogs from '@/platform/dialogs'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'

const confirmed = vi.spyOn(dialogs, 'confirmed')

const answer = (data: unknown) => Promise.resolve({ data: { code: 0, msg: '', data } }) as never

test('who has paid a deposit gets it back only if that is meant', async () => {
  storage.set('is_admin', 1)
  const booking = { id: 7, status: BookingStatus.waiting, deposit: '20.00', products: [], staffs: [], mobile: '', arrival_date: '' }
  vi.spyOn(ApiCatalogue, 'subscribeinfo').mockReturnValue(answer({ subscribe: [booking] }))
  const posts = vi.spyOn(ApiCatalogue, 'subscribestatus').mockReturnValue(answer({ deposit: '20.00' }))
  const page = show(Appointmentdetails, {}, {}, { id: '7' })
  await vi.waitFor(() => expect(page.text()).toContain('取消预约'))

  confirmed.mockResolvedValueOnce(false)
  page.tap('取消预约')
  await vi.waitFor(() => expect(confirmed.mock.calls[0]![0]).toBe('顾客已付定金￥20.00，取消预约后将退回顾客。'))
  page.tap('确认到店')
  await vi.waitFor(() => expect(posts.mock.calls).toEqual([[{ id: 7, status: BookingStatus.arrived }]]))
})
