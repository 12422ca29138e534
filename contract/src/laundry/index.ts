import type { LaundryOrderCalls } from './orders'
import type { LaundrySettingCalls } from './settings'

export interface LaundryCalls extends LaundryOrderCalls, LaundrySettingCalls {}
