// Prices the stored orders of rooms, hand cards, cars and laundry: unit by unit, with cards, coupons and commissions.
import { CouponType } from '@velmora/contract/codes'
import type { Choice, OfferChoice } from '@velmora/contract/sales/bill'
import type { OrderOffers, PricedUnit, UnitStaff } from '@velmora/contract/sales/orders'
import type { Flag, Id, Money } from '@velmora/contract/wire'
import { eq, inArray } from 'drizzle-orm'
import { card_types } from '../../cards/schema'
import { users_card, users_card_product } from '../../members/schema'
import { asMoney, sum } from '../../platform/money'
import type { Shop } from '../../platform/shop'
import type { Staff } from '../../staff/earnings'
import { staffByIds } from '../../staff/staff'
import { readChoice } from '../price/choice'
import { quote } from '../price/quote'
import { rulesOf } from '../rules'
import { commissionsOf, workOf } from '../settle/commissions'
import type { Bill, Line, Quote, QuoteLine } from '../types'
import { inUse, offerRow, offersOf } from './quotes'

export interface Order extends OfferChoice {
  from: 'room' | 'hand' | 'car' | 'laundry'
  users_id?: Id
  came_at?: Date
  /** Each of one unit. Amounts of `money` that were typed for staff are kept. */
  lines: Line[]
  use_card?: Flag
  /** 2: a later quote, which takes up no offer that was not chosen. */
  secend?: number
}

export interface OrderQuote extends OrderOffers {
  /** In the order of the lines. */
  units: PricedUnit[]
  total: Money
  real_collect: Money
  quoted: Quote
}

/** The bill of an order: the same is priced and settled. */
export function orderBill(order: Order): Bill {
  const { from, users_id, came_at, lines, use_card = 1, money_reward_switch = 1 } = order
  return {
    from,
    users_id,
    came_at,
    lines,
    card: users_id && use_card ? 'auto' : 'none',
    gift: 'best',
    special: 'best',
    coupon: choiceOf(order, order.coupon_discount_id, order.coupon_full_minus_id),
    full_minus: choiceOf(order, order.full_minus_id),
    reward: money_reward_switch === 1,
    discount: '0',
    instead: rulesOf(order).strictOffers ? undefined : 'best',
  }
}

/** The price of a bill, and what of it falls on each unit. */
async function priceUnits(shop: Shop, bill: Bill): Promise<{ quoted: Quote; units: PricedUnit[] }> {
  const quoted = await quote(shop, bill)
  const work = await commissionsOf(shop, quoted.lines.map(workOf))
  return {
    quoted,
    units: await unitsOf(
      shop,
      quoted,
      work.map(({ staffs }) => staffs),
    ),
  }
}

export async function quoteOrder(shop: Shop, order: Order): Promise<OrderQuote> {
  const { quoted, units } = await priceUnits(shop, orderBill(order))
  return {
    ...offersOf(quoted, order),
    coupon_discount_money_use_id: inUse(quoted, CouponType.discount, order.coupon_discount_id),
    full_minus: quoted.offers.map(offerRow),
    full_minus_info: quoted.offer ? offerRow(quoted.offer) : null,
    used_money: quoted.used,
    units,
    total: quoted.list,
    real_collect: quoted.due,
    quoted,
  }
}

/** Nothing chosen means the best in a first quote, and none later; 0 always means the best. */
function choiceOf({ secend }: Order, ...choices: (Choice | undefined)[]) {
  const open = secend !== 2 || choices.some(choice => choice === 0 || choice === '0')
  return readChoice(choices, open ? 'best' : 'none')
}

/** `earned`: who earns what by each line. */
export async function unitsOf(shop: Shop, quoted: Quote, earned: Staff[][]): Promise<PricedUnit[]> {
  const cardIds = quoted.lines.flatMap(line => line.use_card?.id ?? [])
  const cards = cardIds.length
    ? await shop.tx
        .select({
          id: users_card.id,
          card_type: users_card.card_type,
          name: card_types.name,
          item: { id: users_card_product.id, product_id: users_card_product.product_id },
        })
        .from(users_card)
        .innerJoin(card_types, eq(card_types.id, users_card.card_id))
        .leftJoin(users_card_product, eq(users_card_product.users_card_id, users_card.id))
        .where(inArray(users_card.id, cardIds))
        .orderBy(users_card_product.id)
    : []
  const employees = await staffByIds(
    shop,
    earned.flat().map(person => person.staff_id),
  )

  const cardOf = ({ use_card, item }: QuoteLine): PricedUnit['use_card'] => {
    const rows = cards.filter(card => card.id === use_card?.id)
    if (!rows[0]) return null
    const { id, card_type, name } = rows[0]
    const products = rows.flatMap(row => row.item ?? [])
    products.sort((a, b) => Number(b.product_id === item?.id) - Number(a.product_id === item?.id))
    return { id, card_type, card: { name }, products }
  }
  const staffOf = ({ staff_id, is_zd, self, money = '0.00', typed = 0, achievement = '0.00' }: Staff): UnitStaff => {
    const name = employees.get(staff_id)?.name ?? ''
    return { id: staff_id, staff_id, name, is_zd, self, money, typed, commission: { name, money, achievement } }
  }
  return quoted.lines.map((line, place) => {
    const { item, labels, number, price, old_price, typed } = line
    const coupon = quoted.usable.find(({ id }) => id === line.coupon)
    return {
      price,
      old_price,
      addons: labels,
      product_id: item?.id ?? null,
      product: item ? { id: item.id, type: item.type, name: item.name, attr_name: item.attr_name, image: item.image } : null,
      number: Number(number),
      typed: typed ? 1 : 0,
      addon_price: asMoney(sum(labels.map(label => label.price))),
      use_card: cardOf(line),
      use_coupon_id: coupon?.id ?? '',
      use_coupon_type: coupon?.type ?? '',
      use_coupon_name: coupon?.name ?? '',
      staffs: earned[place]!.map(staffOf),
    }
  })
}
