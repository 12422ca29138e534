import type { BookingCalls } from './bookings'
import type { OfferCalls } from './offers'

export interface BookingsCalls extends BookingCalls, OfferCalls {}
