// What the checkouts hand over for their receipts. Amounts may be text or numbers, and a list that is missing is empty.
import type { ConsumptionRecord } from '@velmora/contract/sales/records'
import type { Flag, Id, Money } from '@velmora/contract/wire'

export const PrintKind = {
  carOrder: 1,
  roomBill: 2,
  deduction: 3,
  /** Paid with money, by a member and by somebody else. */
  member: 4,
  walkIn: 5,
  quick: 6,
  cardSale: 7,
} as const
export type PrintKind = (typeof PrintKind)[keyof typeof PrintKind]

type Amount = Money | number
type Named = { name?: string }

/** `products.use_card_type`: 0 money, 1 counts, 2 the balance, 3 duration, 4 stored value with its own discount. */
export interface CarOrder {
  user?: { name?: string; integral?: number }
  /** The bill that it became: it knows what has paid and lowered it. */
  record?: ConsumptionRecord
  products?: {
    product?: { name?: string; attr_name?: string }
    use_card_type: number
    use_coupon_type?: number
    coupon?: { store_coupon?: { name?: string; bargain_price?: Amount } } | null
    number?: number
    pay_price?: Amount
    price?: Amount
    card_surplus_number?: number
  }[]
  /** JSON text. */
  custom?: string
  created_at?: string
}

export interface RoomBill {
  /** The bill that it became: it knows what has paid and lowered it. */
  record?: ConsumptionRecord
  taohe?: { use_card_id: Id }[]
  use_card?: { card_id: Id; card_type: number; card?: { card?: Named }; card_surplus_number?: number; product_id?: Id }[]
  products?: {
    product?: { name?: string; attr_name?: string }
    product_id?: Id
    use_coupon_type?: number
    use_coupon_name?: string
    use_card?: { id: Id; card_type: number } | null
    /** Before this bill. */
    paid?: Flag
    number?: number
    price?: Amount
  }[]
  created_at?: string
}

/** What each kind of receipt is made from. */
export interface ReceiptData {
  1: CarOrder
  2: RoomBill
  3: ConsumptionRecord
  4: ConsumptionRecord
  5: ConsumptionRecord
  6: ConsumptionRecord
  7: ConsumptionRecord
}

export type PrintMember = { name?: string; integral?: number }
