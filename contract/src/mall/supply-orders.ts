// What a store puts into its cart in the supply mall, and orders there.
import { SupplyFreight, type SupplyOrderStatus } from '../codes'
import type { Call, Flag, Id, JsonText, Money } from '../wire'
import type { SupplyPage, SupplySku } from './supply'
import type { StoreAddress } from './supply-addresses'

export interface SupplyCartRow {
  id: Id
  goods_id: Id
  sku_id: Id
  number: number
  goods: { name: string; image: string }
  sku: SupplySku
}

/** So many of these goods, in this combination. */
export interface SupplyGoodsLine {
  id: Id
  number: number
  sku_id: Id
}

export interface SupplyQuoteLine {
  id: Id
  name: string
  image: string
  price: Money
  number: number
  freight_type: SupplyFreight
  sku: Pick<SupplySku, 'id' | 'name'>
}

/** What chosen goods cost, and where they would go. */
export interface SupplyOrderQuote {
  goodsList: SupplyQuoteLine[]
  goods_price: Money
  freight_price: Money
  total: Money
  address: StoreAddress | null
}

export interface SupplyOrder extends Omit<StoreAddress, 'id' | 'is_default'> {
  id: Id
  order_no: string
  status: SupplyOrderStatus
  goods: { goods_image: string; goods_name: string; goods_sku: string; number: number; price: Money }[]
  goods_price: Money
  freight_price: Money
  /** The freight is paid on delivery. */
  freight_data: Flag
  /** The courier collects the payment. */
  selling_data: Flag
  total_price: Money
  /** What has been paid. */
  pay_price: Money
  remark: string
  created_at: string
  pay_time: string
  express_time: string
}

interface Wanted {
  goods: JsonText<SupplyGoodsLine[]>
  /** Without one, the store's default address. */
  address_id?: Id | null
  selling_data?: Flag
}

export interface SupplyCartCalls {
  '/supplierCart/list': Call<undefined, { list1: SupplyCartRow[] }>
  '/supplierCart/add': Call<{ goods_id: Id; number: number; sku_id: Id }>
  /** Several ids are joined by ",". */
  '/supplierCart/del': Call<{ id: string }>
}

export interface SupplyOrderCalls {
  '/supplierOrder/getOrderGoodsList': Call<Wanted, SupplyOrderQuote>
  /** `total` is what the buyer was shown: at another price nothing is ordered. */
  '/supplierOrder/createOrder': Call<
    Wanted & { freight_data?: Flag; remark?: string; total?: Money },
    { id: Id; status: SupplyOrderStatus }
  >
  /** What the phone hands to the provider's app. */
  '/supplierOrder/payment': Call<{ id: Id; pay_type: 'wechat' | 'alipay' }, Record<string, unknown>>
  '/supplierOrder/list': Call<{ page?: number; limit?: number; status?: SupplyOrderStatus }, SupplyPage<SupplyOrder>>
  '/supplierOrder/info': Call<{ id: Id }, SupplyOrder>
  '/supplierOrder/del': Call<{ id: Id }>
  '/supplierOrder/finish': Call<{ id: Id }>
}

/** Whether the buyer reads that he pays the freight on delivery: with several lines, only their sum says something. */
export const freightLater = (lines: { freight_type: SupplyFreight }[]) =>
  lines.length === 1 && lines[0]!.freight_type === SupplyFreight.onDelivery
