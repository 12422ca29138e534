import type { MallOrderCalls } from './orders'
import type { SupplierCalls } from './supplier'

export interface MallCalls extends MallOrderCalls, SupplierCalls {}
