import { BookingStatus, type BookingRecord } from '@velmora/contract/bookings/bookings'

/** As lists tell it, with the colour in which they do. */
export const statusTexts: Record<BookingStatus, [string, string]> = {
  1: ['待到店', 'due'],
  2: ['已到店', 'green'],
  3: ['已取消', 'red'],
  4: ['超时未到店', 'due'],
}

/** The customer may still come, cancel or get another time. */
export const isOpen = ({ status }: BookingRecord) => status === BookingStatus.waiting || status === BookingStatus.missed
