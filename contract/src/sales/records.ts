// What settled bills left, as lists, details and receipts read it.
import type { CardKind, CardSaleKind, ConsumptionRecordType, PaymentMethodId, ProductKind } from '../codes'
import type { Call, Flag, Id, JsonText, Maker, Money, PageQuery, PagedList } from '../wire'
import type { Settled } from './orders'

/** Counts of one item that a bill took or gave. Without limit, `after` is 99999999. */
export interface RecordCounts {
  /** The item's name. */
  field: string
  product_price: Money
  /** Signed. */
  value: Money
  after: number
}

export interface RecordCard {
  id: Id
  card_type: CardKind
  surplus_number: number
  /** Unix seconds, 0 for none. */
  end_time: number
  price: Money
  number: number
  /** 1 limited, 2 without limit. */
  number_type: number
  use_money: Money
  send_money: Money
  duration: number
  duration_type: number
  /** The type that was sold. */
  card: {
    name: string
    type: CardKind
    type_name: string
    /** Times ten: 80 is 20 % off. */
    discount: number
    /** How many items have a rate or price of their own. */
    zk_num: number
    level: { name: string } | null
    duration: number
    duration_unit_name: string
    duration_type: number
  }
}

/** What a car came in with. */
export interface RecordCarOrder {
  /** Kilometres. */
  mileage: string
  field: { id: Id; name: string; value: string }[]
  /** What was written by hand. */
  custom: JsonText<{ name: string; price: string }[]> | ''
}

export interface ConsumptionRecord {
  id: Id
  store_id: Id
  type: ConsumptionRecordType
  type_name: string
  /** 0 for bills that sold no card. */
  open_type: CardSaleKind | 0
  created_at: string
  /** When it was written, if it is dated back to another day; else empty. */
  entered_at: string
  refund: Flag
  /** What the customer got in cash for it, though he had paid online. */
  cash_back: Money
  /** 0 for somebody who is no member. */
  users_id: Id
  user: { id: Id; name: string; mobile: string; avatar: string; level: { id: Id; name: string } | null; integral: number }
  admin: { is_admin: '0' | '1'; name: string }
  remark: string
  order_no: string
  /** The room of the bill. */
  extra: string
  car_number: string
  car_order_id: Id
  car_order: RecordCarOrder | null
  /** Joined by ",". */
  images: string
  autograph: string
  is_wx_order: Flag
  money: Money
  total: Money
  real_collect: Money
  /** Taken from a card or from the balance; of card sales, the stored value credited. */
  use_money: Money
  real_give: Money
  send_money: Money
  use_balance: Flag
  discount: Money
  /** What was paid in advance, and taken off. */
  deposit: Money
  /** What of it the bill did not need. */
  to_balance: Money
  level_radio_price: Money
  /** What the items' own prices for members took off. */
  vip_discount: Money
  full_minus_info: { id: Id; full: Money; minus: Money } | null
  full_minus_discount: Money
  money_reward: Money
  coupon: { users_coupon_name: string; discount: Money }[]
  coupon_discount_id: Id
  coupon_full_minus_id: Id
  pay_method: { payment_id: PaymentMethodId; payment_method: string; money: Money }[]
  /** None: the balance, or no card at all. */
  card: RecordCard | null
  card_type: CardKind | 0
  /** What stored value has paid, of whatever kind the bill is. */
  used_card: Settled['used_card']
  /** A box set without limit was used up with it. */
  userscardclose: Flag
  /** The counts that a card paid or was sold with; of stored value, the balance left. */
  log: RecordCounts[] | { after: Money }
  /** Given on top of a card. */
  send: RecordCounts[]
  send_coupons: { coupon: { name: string } }[]
  product: {
    product_id: Id
    /** No kind: an amount that was typed. */
    product: { type?: ProductKind; name: string; attr_name: string; price: Money }
    addons: string
    use_number: number
    old_product_price: Money
    new_product_price: Money
    /** The card that paid it, and how many counts were left; of stored value, 0. */
    use_card: { name: string; card_type: CardKind; left: number } | null
    /** The coupon that was for this line. */
    coupon_name: string
  }[]
  /** What guests had paid themselves, by the codes of their rooms. Lists leave it out. */
  prepaid?: { name: string; money: Money }[]
  /** Points and reward money that came with the bill. Of an exchange, the points that it took. */
  integral: { value: number } | null
  send_money_reward: { value: Money } | null
  commission: {
    name: string
    job: { name: string } | null
    achievement: Money
    total_money: Money
    /** 0: the whole bill. */
    product_id: Id
    log: { content: string; number: number }[]
  }[]
}

interface UsedCoupon {
  coupon: { name: string }
}

/** One item of a bill, and what is left of it on the member's card. */
export interface RecordItem {
  number: number
  uproduct: {
    /** No kind once it has been deleted. */
    product: { image: string; type?: ProductKind; name: string; price: Money }
    /** 1 limited, 2 without limit; 0 where no card has counts of it. */
    number_type: number
    number: number
    card_type: CardKind | 0
  }
  new_staffs: { name: string; commission_money: Money }[]
  staffs: { name: string }[]
}

/** A record with what only the older screens read. */
export interface OlderRecord extends ConsumptionRecord {
  coupon_gift_list: UsedCoupon[]
  coupon_bargain_list: UsedCoupon[]
  coupon_discount: UsedCoupon | null
  coupon_full_minus: UsedCoupon | null
  /** Whether somebody earned with the whole bill, and who. */
  is_zd: Flag
  staff_log: { id: Id; staff_info: { name: string }; money: Money }[]
  uproduct: RecordItem[]
}

/** A change that somebody made by hand. */
export interface CardAdjustLogEntry {
  id: Id
  /** None: stored value. */
  card?: { card: { name: string } }
  card_type: CardKind | ''
  type: number
  type_name: string
  before: Money
  value: Money
  after: Money
  /** The item, or whatever else it was about. */
  field: string
  remark: string
  /** Whoever made it; none where the clock did. */
  store_admin: Maker | null
  created_at: string
}

/** Reward money, points and coupons that a bill gave, and that have been spent: no refund brings them back. */
export interface LostGifts {
  lost_reward: Money
  lost_points: number
  /** What they took off other bills. */
  lost_coupons: Money
}

export interface RecordDetails extends ConsumptionRecord, LostGifts {
  /** Who took the bill back, and when. */
  refunded: { admin: ConsumptionRecord['admin']; at: string } | null
  /** What its customer still waits for, though the bill was taken back. */
  unreturned: Money
}

export interface RecordCalls {
  /** `type`: 0 all, 1 card sales, 2 deductions, 3 paid sales. `third_store_id`: another store of the chain. */
  '/log/list': Call<PageQuery & { users_id: Id; type?: number; third_store_id?: Id | null }, PagedList<ConsumptionRecord>>
  '/log/info': Call<{ id: Id }, OlderRecord & LostGifts>
  '/log/infoPc': Call<{ id: Id; store_id?: Id | null }, RecordDetails>
  '/log/delete': Call<{ id: Id }>
  '/log/usersLog1': Call<PageQuery & { users_id: Id }, PagedList<CardAdjustLogEntry>>
}
