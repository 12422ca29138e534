import type { MallCalls } from '@velmora/contract/mall/index'
import type { Area } from '../platform/http/calls'
import orders from './orders'
import supply from './supply'
import supplyAddresses from './supply-addresses'
import supplyCart from './supply-cart'
import supplyOrders, { supplyActs, undelivered } from './supply-orders'

export default {
  calls: {
    ...orders,
    ...supply,
    ...supplyAddresses,
    ...supplyCart,
    ...supplyOrders,
  },
  acts: supplyActs,
  keeps: [undelivered],
} satisfies Area<MallCalls>
