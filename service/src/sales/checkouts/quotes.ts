// The calls that price a bill before it is paid. They differ in how they name things, not in what they reckon.
import { CouponType } from '@velmora/contract/codes'
import type {
  BillCoupon,
  BillOffers,
  Choice,
  Chosen,
  FullMinusOffer,
  OfferChoice,
  PricedLine,
  SentLine,
} from '@velmora/contract/sales/bill'
import type { DiscountQuote, QuoteCalls, StoredValueQuote } from '@velmora/contract/sales/quotes'
import type { Flag, Id, Money } from '@velmora/contract/wire'
import { z } from 'zod'
import { seconds } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { flag, id, json, lines, money, optionalId } from '../../platform/input'
import { asMoney, sum } from '../../platform/money'
import type { Shop } from '../../platform/shop'
import { readChoice, sentChoice } from '../price/choice'
import { quote } from '../price/quote'
import type { Bill, MemberCoupon, Offer, Quote } from '../types'
import { amountLine, postedLine, sentChoices, sentLine, sentPeople } from './input'

const line = sentLine.extend({ staff: sentPeople })
const member = {
  ...sentChoices,
  users_id: id,
  products: json(lines(line), []),
  calculate: flag.optional(),
  money_reward_switch: flag.default(1),
}

export default calls<QuoteCalls>({
  '/users/record/consume/fast/discount': { input: z.object({ money }), run: quoteTypedAmount },
  '/users/record/consume/all/discount': {
    input: z.object({ ...member, money: money.optional(), coupon_gift_ids: sentChoice, coupon_bargain_price_ids: sentChoice }),
    run: quotePaidWithMoney,
  },
  '/users/record/enough': {
    input: z.object({ ...member, users_card_id: optionalId, consumption_amount: money.optional() }),
    run: quoteStoredValue,
  },
})

const best: Omit<Bill, 'from' | 'lines'> = {
  card: 'none',
  gift: 'best',
  special: 'best',
  coupon: 'best',
  full_minus: 'best',
  reward: true,
  discount: '0',
  instead: 'best',
}

async function quoteTypedAmount(shop: Shop, { money }: { money: Money }) {
  const { offers, offer, due } = await quote(shop, { ...best, from: 'walkin', lines: [amountLine(money)] })
  return { full_minus: offers.map(offerRow), max_id: offer?.id ?? ('' as const), max_discount: offer?.off ?? '0.00', total_price: due }
}

interface Sent extends OfferChoice {
  users_id: Id
  products?: SentLine[]
  calculate?: Flag
}

async function quotePaidWithMoney(shop: Shop, sent: Sent & { money?: Money; coupon_gift_ids?: Choice; coupon_bargain_price_ids?: Choice }) {
  const quoted = await quote(shop, {
    ...quotedBill(sent, sent.money),
    from: 'walkin',
    gift: readChoice([sent.coupon_gift_ids], 'best'),
    special: readChoice([sent.coupon_bargain_price_ids], 'best'),
  })
  const special = quoted.usable.filter(coupon => coupon.type === CouponType.specialPrice)
  const discounted = [...new Set(special.map(coupon => coupon.products[0]?.id))]
  const data: DiscountQuote = {
    ...offersOf(quoted, sent),
    product: productsOf(quoted, sent),
    old_total: quoted.list,
    total: quoted.list,
    level_price: quoted.level,
    total_real: quoted.due,
    max_discount: quoted.offer?.off ?? '0.00',
    coupon_gift_canuse: couponRows(quoted, CouponType.gift),
    coupon_gift_use_ids: allInUse(quoted, CouponType.gift, sent.coupon_gift_ids),
    coupon_bargain_price_canuse: discounted.map(id => special.filter(coupon => coupon.products[0]?.id === id).map(couponRow)),
    coupon_bargain_price_use_ids: allInUse(quoted, CouponType.specialPrice, sent.coupon_bargain_price_ids),
    coupon_discount_price_use_id: inUse(quoted, CouponType.discount, sent.coupon_discount_id),
    full_minus: quoted.offers.map(offerRow),
  }
  return { data }
}

async function quoteStoredValue(shop: Shop, sent: Sent & { users_card_id: Id | null; consumption_amount?: Money }) {
  const quoted = await quote(shop, { ...quotedBill(sent, sent.consumption_amount), from: 'stored', card: sent.users_card_id ?? 'balance' })
  const data: StoredValueQuote = {
    ...offersOf(quoted, sent),
    all_product: productsOf(quoted, sent),
    total_old_price: quoted.list,
    total_money: quoted.level,
    level_price: quoted.level,
    use_money: quoted.used,
    dk_money: quoted.used,
    insufficient_money: quoted.rest,
    real_money: quoted.due,
    balance: quoted.stored[0]?.left ?? '0.00',
    coupon_discount_use_id: inUse(quoted, CouponType.discount, sent.coupon_discount_id),
    full_minus_canuse: quoted.offers.map(offerRow),
  }
  return { data }
}

function quotedBill(sent: Sent, amount: Money | undefined): Omit<Bill, 'from'> {
  const { users_id, products = [], calculate, money_reward_switch = 1 } = sent
  return {
    ...best,
    users_id,
    lines: products.length ? products.map(line => postedLine(line, calculate === 1)) : amount ? [amountLine(amount)] : [],
    coupon: readChoice([sent.coupon_discount_id, sent.coupon_full_minus_id], 'best'),
    full_minus: readChoice([sent.full_minus_id], 'best'),
    reward: money_reward_switch === 1,
  }
}

function productsOf(quoted: Quote, sent: Sent): PricedLine[] {
  return quoted.lines.flatMap(({ item, index, labels, number, price, old_price, typed }) => {
    if (!item) return []
    const { id, name, attr_name, image, type } = item
    const addon_name = labels.map(label => label.name).join('、')
    const addon_price = asMoney(sum(labels.map(label => label.price)))
    const staff = sent.products?.[index]?.staff ?? []
    return {
      id,
      name,
      attr_name,
      image,
      type,
      addons: labels,
      addon_name,
      addon_price,
      number: Number(number),
      price,
      old_price,
      typed: typed ? 1 : 0,
      staff,
    }
  })
}

export const offerRow = ({ id, full, minus, start_time, end_time }: Offer): FullMinusOffer => ({
  id,
  full,
  minus,
  start_time: seconds(start_time),
  end_time: seconds(end_time),
})

const couponRow = ({ id, type, name, full, reduce, discount, bargain_price, validity, products }: MemberCoupon): BillCoupon => ({
  id,
  type,
  full,
  reduce,
  discount,
  bargain_price,
  validity,
  store_coupon_name: name,
  coupon_product: { product: products[0] ?? { name: '' } },
})
const couponRows = (quoted: Quote, type: CouponType) => quoted.usable.filter(coupon => coupon.type === type).map(couponRow)

/** What every quote for a member says of coupons, offers and reward money. */
export const offersOf = (quoted: Quote, sent: OfferChoice): BillOffers => ({
  coupon_discount_canuse: couponRows(quoted, CouponType.discount),
  coupon_full_minus_canuse: couponRows(quoted, CouponType.fullMinus),
  coupon_full_minus_use_id: inUse(quoted, CouponType.fullMinus, sent.coupon_full_minus_id),
  full_minus_use_id: quoted.offer?.id ?? refusedMark(sent.full_minus_id),
  money_reward: quoted.reward,
  total_money_reward: quoted.memberHad.reward,
})

const refusedMark = (choice: Choice | undefined) => (readChoice([choice], 'best') === 'none' ? 'xxxx' : '')
const spentCoupons = (quoted: Quote, type: CouponType) =>
  quoted.usable.filter(coupon => coupon.type === type && quoted.coupons.some(({ id }) => id === coupon.id))
/** The coupon of this kind that lowers the bill. */
export const inUse = (quoted: Quote, type: CouponType, choice: Choice | undefined): Chosen =>
  spentCoupons(quoted, type)[0]?.id ?? refusedMark(choice)
const allInUse = (quoted: Quote, type: CouponType, choice: Choice | undefined): (Id | 'xxxx')[] =>
  refusedMark(choice) ? ['xxxx'] : spentCoupons(quoted, type).map(coupon => coupon.id)
