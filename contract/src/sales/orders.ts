// Stored orders of rooms, hand cards, cars and laundry, as they are priced.
import type { CardKind, CouponType } from '../codes'
import type { Flag, Id, Money } from '../wire'
import type { BillOffers, Chosen, FullMinusOffer } from './bill'

/** What the quotes of stored orders say of offers. */
export interface OrderOffers extends BillOffers {
  coupon_discount_money_use_id: Chosen
  full_minus: FullMinusOffer[]
  /** The offer in use. */
  full_minus_info: FullMinusOffer | null
}

/** One line of a stored order: rooms, hand cards, cars and laundry price unit by unit. */
export interface PricedUnit {
  /** None: an amount that was written by hand. */
  product_id: Id | null
  product: { id: Id; name: string; attr_name: string; image: string } | null
  number: number
  /** With whatever lowers this line; and by list. */
  price: Money
  old_price: Money
  typed: Flag
  addons: { id: Id; name: string; price: Money }[]
  addon_price: Money
  /** The member's card that pays it; the item whose counts it uses comes first. */
  use_card: { id: Id; card_type: CardKind; card: { name: string }; products: { id: Id; product_id: Id }[] } | null
  use_coupon_id: Id | ''
  use_coupon_type: CouponType | ''
  use_coupon_name: string
  staffs: UnitStaff[]
}

export interface UnitStaff {
  id: Id
  staff_id: Id
  name: string
  is_zd: Flag
  self: Flag
  money: Money
  commission: { name: string; money: Money; achievement: Money }
}
