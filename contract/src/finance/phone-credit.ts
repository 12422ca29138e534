// Credit for mobile phones, which a store buys at a discount.
import type { Call, Flag, Id, Money, PageQuery, PagedList } from '../wire'

export interface TopUpDenomination {
  /** What arrives on the phone. */
  price: Money
  /** What the store pays for it. */
  pay_price: Money
}

export interface TopUpRecord {
  id: Id
  mobile: string
  money: Money
  pay_price: Money
  status: 'wait' | 'recing' | 'success' | 'returned'
  /** The money has gone back to the store. */
  refund: Flag
  submit_at: string
}

export interface PhoneCreditCalls {
  '/charge/config': Call<undefined, TopUpDenomination[]>
  /** Numbers that the store has topped up, the latest first. */
  '/charge/history': Call<undefined, { mobile: string }[]>
  /** `money` is the denomination's `price`; `res` goes to the provider's app unread. */
  '/charge/form': Call<{ app?: 1; mobile: string; pay_method: 'wechat' | 'alipay'; money: Money }, { res: Record<string, unknown> }>
  '/charge/list': Call<PageQuery, PagedList<TopUpRecord>>
}
