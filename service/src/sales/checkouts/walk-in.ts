import type { WalkInCalls } from '@velmora/contract/sales/walk-in'
import { z } from 'zod'
import { calls } from '../../platform/http/calls'
import { id, json, lines, money, optionalId } from '../../platform/input'
import type { Shop } from '../../platform/shop'
import { readChoice, sentChoice } from '../price/choice'
import { settle } from '../settle/settle'
import { takeHeld } from './held'
import {
  billLines,
  chosenOffers,
  nothingChosen,
  paidBill,
  payOf,
  sentChoices,
  sentDeposits,
  sentInfo,
  sentPayment,
  sentStaff,
  soldLine,
  type Sent,
} from './input'

type WalkIn = Sent<'/users/record/consume/fast'> & Partial<Sent<'/users/record/consume/all'>>

/** A sale that no card pays. */
async function sellForMoney(shop: Shop, sent: WalkIn) {
  const held = sent.stash_id && (await takeHeld(shop, sent.stash_id))
  return settle(shop, {
    ...nothingChosen,
    ...payOf(shop, sent),
    ...chosenOffers(sent),
    from: 'walkin',
    users_id: sent.users_id,
    // The calculator knows no lines, and prices for nobody in particular.
    guest: !sent.products,
    lines: billLines(sent.products, sent.money, sent),
    gift: readChoice([sent.coupon_gift_ids], 'none'),
    special: readChoice([sent.coupon_bargain_price_ids], 'none'),
    discount: sent.discount ?? '0',
    sources: held ? [{ source: 'stash', id: held }] : [],
  })
}

const bill = {
  ...sentInfo,
  ...sentPayment,
  ...sentDeposits,
  staff_arr: sentStaff,
  staff_arr_all: sentStaff,
  products: json(lines(soldLine), []).optional(),
  money,
  discount: money,
  stash_id: optionalId,
}

export default calls<WalkInCalls>({
  '/users/record/consume/fast': {
    ...paidBill,
    right: ['consume', 'cash'],
    input: z.object({ ...bill, full_minus_id: sentChoice }),
    run: sellForMoney,
  },
  '/users/record/consume/all': {
    ...paidBill,
    right: ['consume', 'cash'],
    input: z.object({ ...bill, ...sentChoices, users_id: id, coupon_gift_ids: sentChoice, coupon_bargain_price_ids: sentChoice }),
    run: sellForMoney,
  },
})
