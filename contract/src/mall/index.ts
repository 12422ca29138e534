import type { MallOrderCalls } from './orders'
import type { SupplyCalls } from './supply'

export interface MallCalls extends MallOrderCalls, SupplyCalls {}
