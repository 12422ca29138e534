import type { StoredValueCalls } from '@velmora/contract/sales/stored-value'
import { z } from 'zod'
import { calls } from '../../platform/http/calls'
import { flag, id, json, lines, money, optionalId } from '../../platform/input'
import type { Shop } from '../../platform/shop'
import { settle } from '../settle/settle'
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

/** A member pays from his balance, or from a card with its own discount. */
async function payFromStoredValue(shop: Shop, sent: Sent<'/users/record/consume/money'>) {
  return settle(shop, {
    ...nothingChosen,
    ...payOf(shop, sent),
    ...chosenOffers(sent),
    from: 'stored',
    users_id: sent.users_id,
    lines: billLines(sent.products, sent.consumption_amount, sent),
    card: sent.users_card_id ?? 'balance',
    discount: sent.insufficient_discount ?? '0',
    use_balance: sent.use_balance === 1,
  })
}

export default calls<StoredValueCalls>({
  '/users/record/consume/money': {
    ...paidBill,
    right: 'deductCard',
    input: z.object({
      ...sentInfo,
      ...sentPayment,
      ...sentDeposits,
      ...sentChoices,
      staff_arr: sentStaff,
      staff_arr_all: sentStaff,
      users_id: id,
      users_card_id: optionalId,
      products: json(lines(soldLine), []),
      consumption_amount: money,
      insufficient_discount: money,
      use_balance: flag,
    }),
    run: payFromStoredValue,
  },
})
