import type { DiscountQuote } from '@velmora/contract/sales/quotes'
import type { Id } from '@velmora/contract/wire'
import { reactive, toRef } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { toast } from '@/platform/feedback'
import { offer } from '@/platform/screen'
import { quotedLines } from '@/sales/bill/saleLine'
import type { ConfirmedBill } from '@/sales/bill/useConfirmBill'
import { usePricing } from '@/sales/bill/usePricing'
import { servedLines } from '@/staff/useCommission'
import { noneWanted, type OfferIds } from './choice'

/** What the member has of coupons, offers and reward money, and what his bill costs with those that he wants used. Goes with `MemberOffers`. */
export function useMemberOffers(bill: ConfirmedBill, users_id: Id, first: DiscountQuote) {
  const { price, prepare, stopWaiting } = usePricing()

  /** What is in use stays in use as long as the bill reaches it, and what was refused stays refused. */
  const choiceOf = (quote: DiscountQuote): OfferIds => ({
    users_id,
    money: quote.old_total,
    coupon_gift_ids: quote.coupon_gift_use_ids.join(','),
    coupon_bargain_price_ids: quote.coupon_bargain_price_use_ids.join(','),
    coupon_discount_id: quote.coupon_discount_price_use_id,
    coupon_full_minus_id: quote.coupon_full_minus_use_id,
    full_minus_id: quote.full_minus_use_id || (quote.full_minus.length ? noneWanted : ''),
    money_reward_switch: Number(quote.money_reward) > 0 ? 1 : 0,
  })

  const offers = reactive({
    page: offer({ coupup, getselt, getdiscount }, bill),
    quote: first,
    infoIds: choiceOf(first),
    lines: toRef(bill, 'list'),
    choose,
    coupup,
    getselt,
    getdiscount,
    prepare,
  })

  /** As it goes with the bill once it is paid: there, nothing means none. */
  const chosen = () => JSON.parse(JSON.stringify(offers.infoIds).replaceAll(noneWanted, '')) as OfferIds

  function getselt(quote: DiscountQuote) {
    stopWaiting()
    Object.assign(offers, { quote, infoIds: choiceOf(quote) })
    const before = servedLines(bill.list)
    quote.product.forEach(({ price, old_price }, place) => Object.assign(bill.list[place] ?? {}, { price, old_price }))
    if (servedLines(bill.list) !== before) void bill.updateCommissions()
  }

  async function choose(wish: Partial<OfferIds>) {
    Object.assign(offers.infoIds, wish)
    const { code, msg, data } = await price(() => ApiCatalogue.consumealldiscount({ ...offers.infoIds, products: quotedLines(bill.list) }))
    if (code >= 0) return getselt(data.data)
    offers.infoIds = choiceOf(offers.quote)
    toast(msg)
  }

  /** After a change of a line, or of what it costs. */
  function getdiscount() {
    void bill.updateCommissions()
    void choose({})
  }

  function coupup(kind: 1 | 2 | 3, ids: string) {
    const fields = { 1: 'coupon_gift_ids', 2: 'coupon_bargain_price_ids', 3: 'full_minus_id' } as const
    void choose({ [fields[kind]]: ids })
  }

  return Object.assign(offers, { chosen })
}

export type MemberOffers = ReturnType<typeof useMemberOffers>
