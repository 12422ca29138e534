// What other areas do with every sale, such as rebates: within its transaction, so that a refund finds it in the ledgers.
import type { Shop } from '../../platform/shop'
import type { RecordRow } from './write-record'

type Handler = (shop: Shop, record: RecordRow) => Promise<unknown>

const handlers: Handler[] = []

export const afterSale = (run: Handler) => void handlers.push(run)

export async function finishSale(shop: Shop, record: RecordRow) {
  for (const run of handlers) await run(shop, record)
}
