// What the screens of the supply mall have in common.
import { SupplyOrderStatus } from '@velmora/contract/codes'
import { valuesOf, type SupplyGoods, type SupplySku } from '@velmora/contract/mall/supply'
import type { StoreAddress } from '@velmora/contract/mall/supply-addresses'
import type { Id } from '@velmora/contract/wire'
import { ApiCatalogue } from '@/api/catalogue'
import { regionName } from '@/components/forms/region'
import { toast } from '@/platform/feedback'
import { payInApp } from '@/platform/phone/payInApp'
import { useAsk } from '@/platform/screen'

/** What is chosen at first: of several specifications the last combination at the goods' own price. */
export const firstChoice = ({ sku, price, is_multi_props }: SupplyGoods): SupplySku | undefined =>
  (is_multi_props && sku.findLast(one => one.price === price)) || sku[0]

/** The combination of these values, if it is made. */
export const combined = ({ sku }: SupplyGoods, values: string[]) => sku.find(({ name }) => valuesOf(name).join() === values.join())

export const regionOf = ({ province, city, area }: Pick<StoreAddress, 'province' | 'city' | 'area'>) => regionName([province, city, area])

export const orderStates: Record<SupplyOrderStatus, string> = { 0: '未支付', 1: '待发货', 2: '已发货', 3: '已完成' }

export type PayType = 'wechat' | 'alipay'

/** Asks what goods cost. Only the answer to the latest question comes back. */
export function useQuote() {
  const ask = useAsk()
  let latest = 0
  return async (wanted: Parameters<typeof ApiCatalogue.supplierOrdergetOrderGoodsList>[0]) => {
    const asked = ++latest
    const quote = await ask.data(ApiCatalogue.supplierOrdergetOrderGoodsList(wanted))
    if (asked === latest) return quote
  }
}

/** Pays an order in the provider's app; the answer is whether that worked. */
export function usePayOrder() {
  const ask = useAsk()
  return async (id: Id, pay_type: PayType) => {
    const payment = await ask.data(ApiCatalogue.supplierOrdergetOrderpayment({ id, pay_type }))
    if (!payment) return false
    const paid = await payInApp(pay_type === 'wechat' ? 'wxpay' : 'alipay', payment)
    if (!paid) toast('已取消支付')
    return paid
  }
}
