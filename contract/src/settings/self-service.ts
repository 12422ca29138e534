// The code that customers scan to pay by themselves.
import type { ProductKind } from '../codes'
import type { Call, Id, JsonText } from '../wire'

/** 1 by typing the amount, 2 by choosing items. */
export type SelfServicePayType = 1 | 2

/** Which items "all" meant: 0 and empty text are every kind and every category. */
export interface ItemFilters {
  type?: ProductKind | 0 | ''
  class_id?: Id | ''
}

export interface SelfServiceQrConfig {
  type: SelfServicePayType
  /** Ids joined by ",". */
  product_id: string
  product_name: string
  /** 1 the items of `product_id`, 2 whatever fits `filters`. */
  select_type: 1 | 2
  filters: JsonText<ItemFilters>
}

export interface SelfServiceCalls {
  /** With the picture of the code. */
  '/merchant/getConfig': Call<undefined, SelfServiceQrConfig & { qrcode: string }>
  '/merchant/setConfig': Call<SelfServiceQrConfig>
}
