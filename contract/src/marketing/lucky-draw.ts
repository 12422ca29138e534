// A wheel of eight prizes, for which members of the store draw.
import type { Call, Flag, Id, Money, PageQuery, PagedList } from '../wire'

export const LuckyDrawPrizeType = { goods: 1, service: 2, balance: 3, points: 4, coupon: 5, nothing: 6 } as const
export type LuckyDrawPrizeType = (typeof LuckyDrawPrizeType)[keyof typeof LuckyDrawPrizeType]

/** Items and coupons have names of their own. */
export const luckyDrawPrizeNames: Record<LuckyDrawPrizeType, string> = {
  1: '实物商品',
  2: '服务项目',
  3: '账户余额',
  4: '账户积分',
  5: '优惠券',
  6: '谢谢参与',
}

/** What a draw costs: nothing, points or money. */
export const LuckyDrawType = { free: 1, points: 2, money: 3 } as const
export type LuckyDrawType = (typeof LuckyDrawType)[keyof typeof LuckyDrawType]

/** How many prizes open the draw. */
export const luckyDrawPrizes = 8

/** Who may draw, and how often. A draw that costs nothing where it should is off. */
export interface LuckyDrawSettings {
  member_switch: Flag
  /** By one member in all, and in a day. */
  member_frequency_all: number
  member_frequency: number
  member_sort: number
  integral_switch: Flag
  /** Points for one draw. */
  integral: number
  integral_frequency: number
  integral_sort: number
  pay_switch: Flag
  pay: Money
  pay_frequency: number
}

export interface LuckyDrawPrize {
  id: Id
  type: LuckyDrawPrizeType
  name: string
  image: string
  /** In ten thousand draws. */
  probability: number
  product_id: Id | null
  balance: Money
  integral: number
  coupon_id: Id | null
}

/** Each kind names what is won by a field of its own. */
export interface LuckyDrawPrizeForm {
  type: LuckyDrawPrizeType
  name: string
  image: string
  probability: number | string
  product_id?: Id | null
  balance?: string
  integral?: number | string
  coupon_id?: Id | null
}

/** One draw of a member. */
export interface LuckyDrawEntry {
  id: Id
  /** None once he is deleted. */
  user: { avatar: string; name: string; mobile: string } | null
  /** As it was then. */
  prize: LuckyDrawPrize
  prize_name: string
  /** Items are handed over in the store; all others arrive by themselves. */
  prize_type: LuckyDrawPrizeType
  /** 0: not handed over yet. */
  status: Flag
  type: LuckyDrawType
  /** The points that it cost, or the money. */
  pay_integral: number
  pay: Money
  created_at: string
  /** When it was handed over, in Unix seconds. */
  receive_time: number
}

export interface LuckyDrawCalls {
  /** Nothing until rules have been saved. */
  '/luckdraw/get': Call<undefined, { luckdraw?: LuckyDrawSettings }>
  '/luckdraw/set': Call<{ [Field in keyof LuckyDrawSettings]?: LuckyDrawSettings[Field] | string }>
  '/luckdraw/prize': Call<undefined, { lists: LuckyDrawPrize[] }>
  '/luckdraw/prize/info': Call<{ id: Id }, { prize: LuckyDrawPrize }>
  /** What the prizes leave of ten thousand draws. */
  '/luckdraw/prize/getProbability': Call<undefined, { probability_max: number }>
  '/luckdraw/prize/post': Call<LuckyDrawPrizeForm>
  '/luckdraw/prize/del': Call<{ id: Id }>
  '/luckdraw/join': Call<PageQuery & { users_id?: Id | null; search?: string }, PagedList<LuckyDrawEntry>>
}
