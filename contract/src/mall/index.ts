import type { SupplierCalls } from './supplier'

export interface MallCalls extends SupplierCalls {}
