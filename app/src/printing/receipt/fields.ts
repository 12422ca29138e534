// The values of a receipt, and which line takes which of them.
import type { ReceiptTemplateElements } from './elements'

export type Value = string | number | null | undefined

export interface ItemRow {
  name: string
  num: Value
  price: Value
}
export type Lists = Partial<Record<`list${1 | 2 | 3 | 4 | 5}`, ItemRow[]>>

const common = ['name', 'userName', 'userIntegral', 'userMoney', 'shopCashier', 'shopMobile', 'shopregion', 'qr', 'dataTime'] as const
const bill = ['heading', 'total', 'freight', 'real_collect', 'cash_back', 'moneyTotal', 'points'] as const
const ownPrices = ['level_radio_price', 'vip_discount', 'card_discount', 'counted'] as const
const reductions = ['deposit', 'discount', 'coupon', 'full_minius_info', 'money_reward', ...ownPrices] as const
const payment = ['payment_method', 'paragraph', 'cardName', 'moneyCard', 'after'] as const
const cardSale = ['money', 'send_money', 'duration', 'dataTimePro', 'additional', 'balance', 'remark'] as const
export type FieldName = (typeof common | typeof bill | typeof reductions | typeof payment | typeof cardSale)[number]
type Values = Partial<Record<FieldName, Value>>

/** `arrList`: the numbers of the lists that have rows. */
export type ReceiptFields = Values & Lists & { arrList: number[] }

type Key<List extends 'center' | 'coupon' | 'middle'> = keyof (typeof ReceiptTemplateElements)[List]
export interface Line<List extends 'center' | 'coupon' | 'middle'> {
  toProp: Key<List>
  data: FieldName | FieldName[]
}
type Switch = 'name_switch' | 'integral_switch' | 'worker_switch' | 'mobile_switch' | 'address_switch'

export interface ReceiptLayout {
  title: { prop: FieldName }
  /** Below the title, as large: what kind of paper it is. */
  heading: { prop: FieldName }
  /** `auth`: the switch that must be on. */
  center: (Line<'center'> & { auth: Switch })[]
  middle: Line<'middle'>[]
  coupon: Line<'coupon'>[]
}

/** What one kind of receipt has of its own. */
export interface KindFields extends Values, Lists {
  /** Lines just before the time. */
  lines?: Line<'coupon'>[]
}
