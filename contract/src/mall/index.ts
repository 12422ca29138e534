import type { BannerCalls } from './banners'
import type { FreightCalls } from './freight'
import type { MallOrderCalls } from './orders'
import type { MallSettingCalls } from './settings'
import type { SupplyCalls } from './supply'

export interface MallCalls extends BannerCalls, FreightCalls, MallOrderCalls, MallSettingCalls, SupplyCalls {}
