import type { BannerCalls } from './banners'
import type { FreightCalls } from './freight'
import type { MallOrderCalls } from './orders'
import type { MallSettingCalls } from './settings'
import type { SupplyGoodsCalls } from './supply'
import type { SupplyAddressCalls } from './supply-addresses'
import type { SupplyCartCalls, SupplyOrderCalls } from './supply-orders'

export interface MallCalls
  extends
    BannerCalls,
    FreightCalls,
    MallOrderCalls,
    MallSettingCalls,
    SupplyAddressCalls,
    SupplyCartCalls,
    SupplyGoodsCalls,
    SupplyOrderCalls {}
