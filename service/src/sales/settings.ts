// The settings that bills depend on.
import { readSetting, saveSetting } from '../platform/settings'
import type { Shop } from '../platform/shop'

/** Whether coupons may be spent on a bill that a card pays in part. */
export const couponScope = async (shop: Shop) => (await readSetting(shop, 'coupon_scope', { scope: 1 })).scope === 1
export const setCouponScope = (shop: Shop, scope: 0 | 1) => saveSetting(shop, 'coupon_scope', { scope })

/** Whether every bill says how it was paid; otherwise money may be collected outside the app. */
export const methodRequired = async (shop: Shop) =>
  Number((await readSetting(shop, 'payment_commission', { payment_method_open: 0 })).payment_method_open) === 1
