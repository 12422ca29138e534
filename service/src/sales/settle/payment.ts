import type { PaymentMethodId } from '@velmora/contract/codes'
import { methodNames, type PaymentCalls, type PaymentMethodEntry } from '@velmora/contract/sales/payment'
import { z } from 'zod'
import { readTime } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { id, maybe, moment, money, text } from '../../platform/input'
import { charge, chargeStatus } from './charge'
import { awaitedDeposits, depositsOf } from './deposits'

export const payment: PaymentMethodEntry[] = Object.entries(methodNames).map(([id, name]) => ({
  id: Number(id) as PaymentMethodId,
  name,
  img: `/static/payment/${id}.svg`,
}))

export default calls<PaymentCalls>({
  '/payment/method': { run: () => ({ payment }) },
  '/payment/deposits': {
    input: z.object({ users_id: maybe(id), came_at: moment.optional() }),
    run: async (shop, { users_id, came_at }) => ({
      list: await depositsOf(shop, users_id, readTime(came_at) ?? undefined),
      awaited: await awaitedDeposits(shop, users_id),
    }),
  },
  '/payment/scanPay': {
    writes: true,
    anybody: 'the bill that it pays has a right; without a bill the customer gets his money back',
    input: z.object({ authCode: text(100, 1, '请扫描付款码'), tradeAmt: money }),
    steps: charge,
  },
  '/payment/status': { writes: true, anybody: 'belongs to the charge', input: z.object({ id }), steps: chargeStatus },
})
