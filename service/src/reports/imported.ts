// The records that a store brought from the system that it used before. Nothing is asked of that system any more.
import {
  LegacyRecordKind,
  type ImportedCalls,
  type LegacyActions,
  type LegacyCardKind,
  type LegacyCensusRow,
} from '@velmora/contract/reports/imported'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq, gt, gte, lt, ne, sql, type SQL } from 'drizzle-orm'
import { z } from 'zod'
import { shownMobile } from '../members/profile/record'
import { pageOf } from '../platform/database/lists'
import { sumOf } from '../platform/database/sums'
import { isVisible } from '../platform/database/visible'
import { seconds, timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { count, dayText, id, optionalId, page } from '../platform/input'
import { periodAsked } from '../platform/period'
import { needRight, notFound, refuse, type Shop } from '../platform/shop'
import { imported_records as imported } from './schema'

const { opening, consumption, renewal } = LegacyRecordKind

/** Of a store of the chain; of the current one, if none is named. */
const ofStore = (shop: Shop, id: Id | null | undefined) =>
  and(eq(imported.store_id, id ?? shop.store), isVisible(shop, 'users', imported.store_id))

const newest = [desc(imported.created_at), desc(imported.id)]
const byTab: (SQL | undefined)[] = [eq(imported.kind, opening), eq(imported.kind, renewal), eq(imported.kind, consumption)]

async function listImported(shop: Shop, sent: LegacyActions['getLog']['sent']): Promise<LegacyActions['getLog']['data']> {
  const condition = and(ofStore(shop, sent.id), byTab[sent.status])
  const { list, ...paging } = await pageOf(shop, imported, condition, { page: sent.page, limit: sent.count }, { order: newest })
  const rows = list.map(({ id, kind, name, money, created_at }) => ({
    id,
    money,
    account_info: { name },
    createtime: seconds(created_at),
    zl: kind === opening ? '开卡' : kind === renewal ? '续卡' : '扣卡',
  }))
  return { ...paging, list: rows }
}

async function findImported(shop: Shop, { id }: { id: Id }): Promise<LegacyActions['getLogInfo']['data']> {
  const [row] = await shop.tx
    .select()
    .from(imported)
    .where(and(eq(imported.id, id), isVisible(shop, 'users', imported.store_id)))
  if (!row) refuse(notFound)
  const { name, money, send_money, balance } = row
  return {
    name,
    money,
    send_money,
    balance,
    mobile: shownMobile(shop, row.mobile),
    carnumber: row.car_number,
    accountInfo: { carnumber: row.account_car_number },
    typedata: row.card_type as LegacyCardKind,
    list: row.items.map(({ title, price, number, left }) => ({ title, field_price: price, field_value: number, remain_count: left })),
    remarks_post: row.remark,
    createtime: timeText(row.created_at),
  }
}

const rowsOfPage = 20

async function census(shop: Shop, sent: LegacyActions['census']['sent']): Promise<LegacyActions['census']['data']> {
  needRight(shop, 'shopCount')
  const { from, to } = periodAsked({ ...sent, date_type: sent.type }, shop.now())
  const during = and(ofStore(shop, sent.id), gte(imported.created_at, from), lt(imported.created_at, to))
  const toppedUp = ne(imported.kind, consumption)
  const walkIn = and(eq(imported.kind, consumption), eq(imported.card_type, 0))!
  const deducted = and(eq(imported.kind, consumption), gt(imported.card_type, 0))!

  const total = (what: SQL) => sumOf(imported.money, what)
  const [totals] = await shop.tx
    .select({
      num1: total(toppedUp),
      num2: total(walkIn),
      num3: total(deducted),
      num4: sql<number>`(count(*) filter (where ${deducted}))::int`,
    })
    .from(imported)
    .where(during)
  const behind = async (what: SQL) => {
    const rows = await shop.tx
      .select()
      .from(imported)
      .where(and(during, what))
      .orderBy(...newest)
      .limit(rowsOfPage)
      .offset((sent.page - 1) * rowsOfPage)
    return rows.map((row): LegacyCensusRow => ({
      id: row.id,
      name: row.name,
      carnumber: row.car_number,
      account_carnumber: row.account_car_number,
      mobile: shownMobile(shop, row.mobile),
      carnumbers: row.car_numbers,
      search_type: row.car_numbers.length ? 2 : 1,
      issue: row.kind === opening ? 0 : 1,
      typelist: row.kind === consumption ? 1 : 0,
      typedata: row.card_type as LegacyCardKind,
    }))
  }
  const deductions = await behind(deducted)
  return { ...totals!, list1: await behind(toppedUp), list2: await behind(walkIn), list3: deductions, list4: deductions }
}

export default calls<ImportedCalls>({
  '/curl': {
    input: z.discriminatedUnion('action', [
      z.object({ action: z.literal('getLog'), status: count, id: optionalId, page: page.page, count: page.limit }),
      z.object({ action: z.literal('getLogInfo'), id }),
      z.object({
        action: z.literal('census'),
        type: z.enum(['tody', 'yesterday', 'week', 'month', '']),
        start_time: dayText,
        end_time: dayText,
        page: page.page,
        id: optionalId,
      }),
    ]),
    run: async (shop, sent) => {
      if (sent.action === 'getLog') return { code: 0, data: await listImported(shop, sent) }
      if (sent.action === 'getLogInfo') return { code: 0, data: await findImported(shop, sent) }
      return { code: 0, data: await census(shop, sent) }
    },
  },
})
