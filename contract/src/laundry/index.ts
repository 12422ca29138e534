import type { LaundryCheckoutCalls, LaundryOrderCalls } from './orders'
import type { LaundrySettingCalls } from './settings'

export interface LaundryCalls extends LaundryCheckoutCalls, LaundryOrderCalls, LaundrySettingCalls {}
