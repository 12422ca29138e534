import type { BookingsCalls } from '@velmora/contract/bookings/index'
import type { Area } from '../platform/http/calls'
import bookings, { watchBookings } from './bookings'
import { selfBooking } from './customers'
import { returnBilled } from './deposits'
import offers from './offers'

export default {
  calls: { ...bookings, ...offers },
  jobs: [watchBookings],
  acts: [selfBooking],
  afterRefund: [returnBilled],
} satisfies Area<BookingsCalls>
