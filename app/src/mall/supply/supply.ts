// What the screens of the supply mall have in common.
import { SupplyOrderStatus } from '@velmora/contract/codes'
import type { StoreAddress } from '@velmora/contract/mall/supply-addresses'
import type { Id } from '@velmora/contract/wire'
import { ApiCatalogue } from '@/api/catalogue'
import { regionName } from '@/components/forms/region'
import { toast } from '@/platform/feedback'
import { payInApp } from '@/platform/phone/payInApp'
import { useAsk } from '@/platform/screen'

export const regionOf = ({ province, city, area }: Pick<StoreAddress, 'province' | 'city' | 'area'>) => regionName([province, city, area])

export const orderStates: Record<SupplyOrderStatus, string> = { 0: '未支付', 1: '待发货', 2: '已发货', 3: '已完成' }

export type PayType = 'wechat' | 'alipay'

/** Asks what goods cost. Only the answer to the latest question comes back. */
export function useQuote() {
  const ask = useAsk()
  let latest = 0
  return async (wanted: Parameters<typeof ApiCatalogue.supplierOrdergetOrderGoodsList>[0]) => {
    const request = ++latest
    const quote = await ask.data(ApiCatalogue.supplierOrdergetOrderGoodsList(wanted))
    if (request === latest) return quote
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
