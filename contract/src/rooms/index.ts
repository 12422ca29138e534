import type { RoomCheckoutCalls } from './checkouts'
import type { HandCardCalls } from './hand-cards'
import type { OrderCalls } from './orders'
import type { PlaceCalls } from './places'
import type { QueueCalls } from './queue'
import type { RuleCalls } from './rules'

export interface RoomsCalls extends HandCardCalls, OrderCalls, PlaceCalls, QueueCalls, RoomCheckoutCalls, RuleCalls {}
