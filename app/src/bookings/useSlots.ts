import type { BookingSlot } from '@velmora/contract/bookings/bookings'
import { slotStart } from '@velmora/contract/bookings/slots'
import type { RefusalReason } from '@velmora/contract/wire'
import { ref } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { toast } from '@/platform/feedback'
import { may } from '@/platform/permission'
import { useAsk } from '@/platform/screen'
import { open } from '@/platform/stack'
import { timeOf } from '@/platform/time'

/** As a booking is sent: the day, a blank, and the slot's start as its label writes it. */
export const arrivalAt = (date: string, label: string) => `${date} ${slotStart(label)}`

/** When a slot begins, in ms. */
export const startOf = (date: string, label: string) => timeOf(arrivalAt(date, label).match(/\d+/g)!.map(Number))

/** The slots of the day that was chosen last. */
export function useSlots() {
  const ask = useAsk()
  const date = ref('')
  const slots = ref<BookingSlot[]>([])
  let latest = 0

  function clear() {
    latest++
    date.value = ''
    slots.value = []
  }

  async function choose(day: string, who: Omit<Parameters<typeof ApiCatalogue.subscribeTime>[0], 'date'>) {
    const request = ++latest
    date.value = day
    const { code, msg, data } = await ask(ApiCatalogue.subscribeTime({ date: day, ...who }, { isLoadding: true }))
    // Another day, or another employee, may have been chosen meanwhile.
    if (request !== latest) return
    slots.value = (code === 0 && data) || []
    if (!slots.value.length) toast(code === 0 ? '当天没有可预约时间段' : msg)
    const refused = data as { reason?: RefusalReason } | null
    if (refused?.reason === 'hours' && may('reservationSetting')) open('/pages/tabbar/home/BookingManagement/ReservationSettings')
  }

  return { date, slots, choose, clear }
}
