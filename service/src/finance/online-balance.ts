// The online balance, and the payments that make it up.
import type { LedgerPage, MoneyLogRow, OnlineBalanceCalls } from '@velmora/contract/finance/online-balance'
import { eq } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../platform/database/lists'
import { timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { page } from '../platform/input'
import { waitingReturns } from '../platform/outside/stuck-returns'
import type { Shop } from '../platform/shop'
import { onlineBalance } from './balances'
import { online_ledger } from './schema'

async function moneyLog(shop: Shop, sent: { page: number; limit: number }): Promise<LedgerPage<MoneyLogRow>> {
  const { list, ...paging } = await pageOf(shop, online_ledger, eq(online_ledger.store_id, shop.store), sent)
  return {
    ...paging,
    data: list.map(({ id, status, type, order_type, order_status, created_at, value, commission }) => ({
      id,
      status,
      type,
      order: order_type === null ? null : { type: order_type, order_status: order_status ?? 0 },
      created_at: timeText(created_at),
      value,
      commission,
    })),
  }
}

export default calls<OnlineBalanceCalls>({
  '/store/money/log/total': {
    admin: true,
    run: async shop => ({ ...(await onlineBalance(shop)), returns: await waitingReturns(shop) }),
  },
  '/store/money/log': { admin: true, input: z.object(page), run: moneyLog },
})
