// What members own.
import type { CardKind, CountLimit, GradeTerm, ProductKind } from '../codes'
import type { Call, Flag, Id, Money, PageQuery, PagedList } from '../wire'
import type { MemberRecord, Named } from './profile'

/** An item on a member's card. */
export interface MemberCardItem {
  id: Id
  product_id: Id
  product: { id: Id; type: ProductKind; name: string; attr_name: string; price: Money; image: string }
  /** What is left, where there is a limit. */
  number: number
  number_type: CountLimit
  card_id: Id
  card_type: CardKind
  user_card_id: Id
}

/** A card that a member holds. Times are Unix seconds, 0 for none. */
export interface MemberCard {
  id: Id
  card_id: Id
  card_type: CardKind
  /** What it was sold as; the grade is the one that it gives now. */
  card: { id: Id; name: string; duration_type: GradeTerm; level_id: Id | null; level: Named }
  surplus_number: number
  use_money: Money
  price: Money
  duration_type: GradeTerm
  end_time: number
  is_expire: Flag
  expire_text: string
  /** Since when its days do not run. */
  suspend_time: number
  products: MemberCardItem[]
}

/** An item for which a card has a price (`type` 1) or a discount rate of its own; 85 is 15 % off. */
export interface CardPrice {
  image: string
  name: string
  product_type: ProductKind
  product_price: Money
  type: Flag
  price: Money
  radio: number
}

export interface HeldCardCalls {
  /** `data.user` is the member himself. */
  '/users/card': Call<PageQuery & { users_id: Id }, PagedList<MemberCard> & { user: MemberRecord }>
  '/users/card/info': Call<{ id: Id }, { info: MemberCard & { sets: CardPrice[] } }>
}
