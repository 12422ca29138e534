// The calls that settle a bill. Each says what its fields mean; the rules are the same for all.
import type { CheckoutCalls, StaffArrRow } from '@velmora/contract/checkout'
import type { BillLine, OfferChoice } from '@velmora/contract/sales'
import type { Money } from '@velmora/contract/wire'
import { z } from 'zod'
import { calls } from '../platform/calls'
import { count, flag, id, json, moment, money, optionalId, units, text } from '../platform/input'
import { need, refuse, type Shop } from '../platform/shop'
import { sentChoice, want } from './choice'
import { batch, byCounts, closeCard } from './deduct'
import { exchange } from './exchange'
import { refund } from './refund'
import { repay } from './repay'
import { sellCard } from './sell-card'
import { amountLine, lineOf, payOf, plain, sentInfo, sentLine, sentPay, sentStaff, staffOf, timeOf, withStaff, type Sent } from './sent'
import { settle } from './settle'
import type { Bill, CardSale, Line } from './types'

const counted = json(z.array(z.object({ id, number: units })), [])
const payment = { payment_method: sentPay, due: money.optional() }
const choices = { coupon_discount_id: sentChoice, coupon_full_minus_id: sentChoice, full_minus_id: sentChoice, money_reward_switch: flag }
const served = { staff_arr: sentStaff, staff_arr_all: sentStaff }
const paidBill = { ...sentInfo, ...payment, ...served, products: json(z.array(sentLine), []).optional(), money, discount: money, stash_id: optionalId }
const soldBill = {
  ...sentInfo,
  ...payment,
  users_id: id,
  real_collect: money,
  use_balance: flag,
  open_time: moment,
  valid_date: moment,
  additional: json(z.object({ product: counted }), { product: [] }),
  coupons: counted,
  staff_arr: sentStaff,
}

export default calls<CheckoutCalls>({
  '/users/record/consume': {
    writes: true,
    right: 'deductCard',
    input: z.object({
      ...sentInfo,
      users_id: id,
      users_card_id: id,
      users_product: json(z.array(z.object({ id, number: units, price: money.optional() })), []),
      staff_arr: sentStaff,
    }),
    run: byCounts,
  },
  '/MultiConsume/timesCard': {
    writes: true,
    right: 'deductCard',
    input: z.object({
      ...sentInfo,
      users: json(z.array(z.object({ id, name: text(100) })).max(100), []),
      products: json(z.array(z.object({ product_id: id, number: units })), []),
      staff_arr: sentStaff,
    }),
    run: batch,
  },
  '/users/record/consume/money': {
    writes: true,
    right: 'deductCard',
    input: z.object({
      ...sentInfo,
      ...payment,
      ...choices,
      ...served,
      users_id: id,
      users_card_id: optionalId,
      products: json(z.array(sentLine), []),
      consumption_amount: money,
      insufficient_discount: money,
      use_balance: flag,
    }),
    run: byStoredValue,
  },
  '/users/record/consume/fast': {
    writes: true,
    right: ['consume', 'cash'],
    input: z.object({ ...paidBill, full_minus_id: sentChoice }),
    run: paid,
  },
  '/users/record/consume/all': {
    writes: true,
    right: ['consume', 'cash'],
    input: z.object({ ...paidBill, ...choices, users_id: id, coupon_gift_ids: sentChoice, coupon_bargain_price_ids: sentChoice }),
    run: paid,
  },
  '/users/card/post': { writes: true, right: 'addCard', input: z.object({ ...soldBill, card_id: id, level_type: count }), run: newCard },
  '/users/card/post1': {
    writes: true,
    right: ['addCount', 'addMoney'],
    input: z.object({ ...soldBill, type: z.coerce.number(), product: counted, money, send_money: money, level_id: optionalId }),
    run: topUp,
  },
  '/users/card/close': { writes: true, right: 'deductCard', input: z.object({ id }), run: closeCard },
  '/users/repayment': {
    writes: true,
    right: 'returnMoney',
    input: z.object({ users_id: id, money, remark: text(500), payment_method: sentPay }),
    run: (shop, { payment_method = [], ...sent }) => repay(shop, { ...sent, pay: payment_method }),
  },
  '/users/exchange': { writes: true, right: 'exchangePoints', input: z.object({ users_id: id, products: counted }), run: exchange },
  '/log/refund': { writes: true, input: z.object({ id }), run: (shop, { id }) => refund(shop, id) },
})

const chosen = (sent: OfferChoice): Pick<Bill, 'coupon' | 'full_minus' | 'reward'> => ({
  coupon: want([sent.coupon_discount_id, sent.coupon_full_minus_id], 'none'),
  full_minus: want([sent.full_minus_id], 'none'),
  reward: sent.money_reward_switch === 1,
})

/** The lines with their staff, or the typed amount with those who served the whole bill. */
function linesOf(products: BillLine[] = [], amount: Money = '0', { staff_arr = [], staff_arr_all = [] }: { staff_arr?: StaffArrRow[]; staff_arr_all?: StaffArrRow[] }): Line[] {
  const lines = products.filter(({ number }) => Number(number) > 0).map(line => lineOf(line))
  if (lines.length) return withStaff(lines, staff_arr)
  return Number(amount) > 0 ? [{ ...amountLine(amount), staffs: staffOf(staff_arr_all) }] : refuse('请输入消费金额')
}

async function byStoredValue(shop: Shop, sent: Sent<'/users/record/consume/money'>) {
  return settle(shop, {
    ...plain,
    ...payOf(shop, sent),
    ...chosen(sent),
    from: 'stored',
    users_id: sent.users_id,
    lines: linesOf(sent.products, sent.consumption_amount, sent),
    card: sent.users_card_id ?? 'balance',
    discount: sent.insufficient_discount ?? '0',
    use_balance: sent.use_balance === 1,
  })
}

type PaidBill = Sent<'/users/record/consume/fast'> & Partial<Sent<'/users/record/consume/all'>>

async function paid(shop: Shop, sent: PaidBill) {
  return settle(shop, {
    ...plain,
    ...payOf(shop, sent),
    ...chosen(sent),
    from: 'walkin',
    users_id: sent.users_id,
    // The calculator knows no lines, and prices for nobody in particular.
    guest: !sent.products,
    lines: linesOf(sent.products, sent.money, sent),
    gift: want([sent.coupon_gift_ids], 'none'),
    special: want([sent.coupon_bargain_price_ids], 'none'),
    discount: sent.discount ?? '0',
    sources: sent.stash_id ? [{ source: 'stash', id: sent.stash_id }] : [],
  })
}

type CardBill = Omit<Sent<'/users/card/post'>, 'card_id' | 'level_type'>

function sell(shop: Shop, sent: CardBill, what: Partial<CardSale>) {
  return sellCard(shop, {
    ...payOf(shop, { ...sent, created_at: sent.open_time }),
    users_id: sent.users_id,
    use_balance: sent.use_balance === 1,
    staffs: staffOf(sent.staff_arr ?? []),
    sell: {
      items: [],
      real_collect: sent.real_collect,
      valid_date: sent.valid_date ? timeOf(shop, sent.valid_date) : undefined,
      gifts: (sent.additional?.product ?? []).filter(some),
      coupons: (sent.coupons ?? []).filter(some),
      ...what,
    },
  })
}

const some = ({ number }: { number: number }) => number > 0

function newCard(shop: Shop, sent: Sent<'/users/card/post'>) {
  return sell(shop, sent, { card_id: sent.card_id, level_type: sent.level_type === 2 ? 2 : 1 })
}

async function topUp(shop: Shop, sent: Sent<'/users/card/post1'>) {
  const { type, money, send_money, level_id } = sent
  if (type === 3) {
    need(shop, 'addMoney')
    if (!(Number(money) + Number(send_money) > 0)) refuse('请输入充值金额')
    return sell(shop, sent, { money, send_money, level_id: level_id ?? undefined })
  }
  need(shop, 'addCount')
  const items = (sent.product ?? []).filter(some)
  if (!items.length) refuse('请选择充次项目')
  if (!(Number(money) > 0)) refuse('请输入充值金额')
  return sell(shop, sent, { money, items })
}
