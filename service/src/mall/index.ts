import type { MallCalls } from '@velmora/contract/mall/index'
import type { Area } from '../platform/http/calls'
import banners from './banners'
import { customerActs } from './customers'
import freight from './freight'
import { receiveOrders } from './hand-over'
import orders from './orders'
import { dropUnpaid, returnExpired } from './refunds'
import settings from './settings'
import supply from './supply'
import supplyAddresses from './supply-addresses'
import supplyCart from './supply-cart'
import supplyOrders, { supplyActs, undelivered } from './supply-orders'

export default {
  calls: {
    ...banners,
    ...freight,
    ...orders,
    ...settings,
    ...supply,
    ...supplyAddresses,
    ...supplyCart,
    ...supplyOrders,
  },
  jobs: [dropUnpaid, receiveOrders, returnExpired],
  acts: [...customerActs, ...supplyActs],
  keptOnClearing: [undelivered],
} satisfies Area<MallCalls>
