import type { RoomsCalls } from '@velmora/contract/rooms/index'
import type { Area } from '../platform/http/calls'
import { reopenOrders } from './change'
import checkouts from './checkouts'
import { orderByCode, returnGuests } from './guests'
import handCards from './hand-cards'
import orders from './orders'
import places from './places'
import queue from './queue'
import rules from './rules'

export default {
  calls: { ...checkouts, ...handCards, ...orders, ...places, ...queue, ...rules },
  acts: [orderByCode],
  afterRefund: [reopenOrders, returnGuests],
} satisfies Area<RoomsCalls>
