import type { CarCheckoutCalls } from './checkout'
import type { CarIssueCalls, CarOrderCalls } from './orders'
import type { MaintenancePlanCalls } from './plans'

export interface CarsCalls extends CarCheckoutCalls, CarIssueCalls, CarOrderCalls, MaintenancePlanCalls {}
