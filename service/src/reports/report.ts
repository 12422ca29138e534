// What the reports have in common.
import type { ReportRows } from '@velmora/contract/reports/report'
import type { StatisticsQuery } from '@velmora/contract/reports/statistics'
import type { ConsumptionRecord } from '@velmora/contract/sales/records'
import type { Id, PageQuery } from '@velmora/contract/wire'
import { inArray, type SQL } from 'drizzle-orm'
import { pageOf } from '../platform/database/lists'
import { idsOf } from '../platform/database/rows'
import type { Shop } from '../platform/shop'
import { latestFirst, recordsOf } from '../sales/records/read-records'
import { records } from '../sales/schema'

/** One answer for each `type`. */
export type Reports<Of> = { [Type in keyof Of]: (shop: Shop, query: StatisticsQuery) => Promise<Of[Type]> }

/** One page of the records for which this holds, the latest bills first. */
export async function recordRows(shop: Shop, condition: SQL, page: PageQuery): Promise<ReportRows<ConsumptionRecord>> {
  const rows = shop.tx.select({ id: records.id }).from(records)
  const { list, ...paging } = await pageOf(shop, records, condition, page, { order: latestFirst, rows })
  const ids = idsOf(list)
  return { ...paging, data: await inOrder(shop, ids) }
}

/** These records, in this order. A signature weighs more than all the rest, and no list shows it. */
export async function inOrder(shop: Shop, ids: Id[]): Promise<ConsumptionRecord[]> {
  const found = await recordsOf(shop, inArray(records.id, ids))
  return found.map(record => ({ ...record, autograph: '' })).sort((a, b) => ids.indexOf(a.id) - ids.indexOf(b.id))
}
