import type { MallOrderCalls } from './orders'
import type { SupplyGoodsCalls } from './supply'
import type { SupplyAddressCalls } from './supply-addresses'
import type { SupplyCartCalls, SupplyOrderCalls } from './supply-orders'

export interface MallCalls extends MallOrderCalls, SupplyAddressCalls, SupplyCartCalls, SupplyGoodsCalls, SupplyOrderCalls {}
