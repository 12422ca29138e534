import { CouponType } from '@velmora/contract/codes'
import type { BillCoupon, FullMinusOffer, OfferChoice } from '@velmora/contract/sales/bill'
import type { OrderOffers } from '@velmora/contract/sales/orders'
import type { Flag, Id } from '@velmora/contract/wire'
import { offerName } from '@/sales/offers/storeOffers'

/** What is chosen of coupons, offers and cards for a stored order, as the pickers above its checkout fill it in. */
export const newOfferChoice = () => ({
  postInfo: {} as OfferChoice,
  couponInfo: {} as Partial<BillCoupon>,
  fullDecrementInfo: {} as Partial<FullMinusOffer>,
  use_card: 1 as Flag,
  sel_money_reward: true,
})

export const couponsOf = (quote?: OrderOffers): BillCoupon[] =>
  quote ? [...quote.coupon_discount_canuse, ...quote.coupon_full_minus_canuse] : []

const used = (id: unknown) => (Number(id) > 0 ? (id as Id) : '')

export const usedCoupon = (quote: OrderOffers): BillCoupon | undefined =>
  couponsOf(quote).find(({ id }) => id === (used(quote.coupon_full_minus_use_id) || used(quote.coupon_discount_money_use_id)))

export const couponName = ({ type, discount, full, reduce }: Partial<BillCoupon>) =>
  `已使用：一张${type === CouponType.discount ? `${Number(discount) / 10}折` : offerName({ full: full!, minus: reduce! })}券`

/** Shows what lowers the price by now. `noOffer`: what the next question says where none of the store's does. */
export function showOffers(page: ReturnType<typeof newOfferChoice>, quote: OrderOffers, noOffer = '') {
  const coupon_discount_id = used(quote.coupon_discount_money_use_id)
  const coupon_full_minus_id = used(quote.coupon_full_minus_use_id)
  Object.assign(page.postInfo, { coupon_discount_id, coupon_full_minus_id, full_minus_id: quote.full_minus_info?.id ?? noOffer })
  page.couponInfo = usedCoupon(quote) ?? {}
  page.fullDecrementInfo = quote.full_minus_info ?? {}
}
