import { BookingStatus, type BookingRecord } from '@velmora/contract/bookings/bookings'

/** The customer may still come, cancel or get another time. */
export const isOpen = ({ status }: BookingRecord) => status === BookingStatus.waiting || status === BookingStatus.missed
