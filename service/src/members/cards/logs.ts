// What happened to a member's points, balance, reward money and debts.
import type { LogCalls, MemberMoneyLogRow, PointsLogEntry } from '@velmora/contract/members/logs'
import { methodNames } from '@velmora/contract/sales/payment'
import type { Flag, Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, eq, inArray, type SQL } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../../platform/database/lists'
import { seconds, timeText } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { flag, id, page } from '../../platform/input'
import { admin } from '../../platform/schema'
import type { Shop } from '../../platform/shop'
import { record_pay } from '../../sales/schema'
import { readMember } from '../profile/record'
import { referralRewards } from '../profile/referrers'
import { member_log, users, type Field } from '../schema'

async function logOf(shop: Shop, users_id: Id, field: Field, page: PageQuery, condition?: SQL) {
  await readMember(shop, users_id)
  const ofMember = and(eq(member_log.users_id, users_id), eq(member_log.field, field), condition)
  const rows = shop.tx
    .select({
      log: member_log,
      admin: { name: admin.name, is_admin: admin.is_admin },
      from_user: { name: users.name, avatar: users.avatar },
    })
    .from(member_log)
    .leftJoin(admin, eq(admin.id, member_log.admin_id))
    .leftJoin(users, eq(users.id, member_log.from_id))
  return pageOf(shop, member_log, ofMember, page, { rows })
}

async function pointsLog(shop: Shop, { user_id, ...page }: PageQuery & { user_id: Id }): Promise<PagedList<PointsLogEntry>> {
  const found = await logOf(shop, user_id, 'integral', page)
  return {
    ...found,
    list: found.list.map(({ log, admin }) => ({
      id: log.id,
      source_text: log.type_name,
      value: Number(log.value),
      after: Number(log.after),
      refund: log.refund ? 1 : 0,
      store_admin: admin && { name: admin.name, is_admin: admin.is_admin ? 1 : 0 },
      created_at: timeText(log.created_at),
      expire_time: seconds(log.expire_time),
      remark: log.remark,
    })),
  }
}

async function balanceLog(
  shop: Shop,
  { users_id, field = 'money_reward', tg, ...page }: PageQuery & { users_id: Id; field?: 'money' | 'money_reward' | 'arrears'; tg?: Flag },
): Promise<PagedList<MemberMoneyLogRow>> {
  const found = await logOf(shop, users_id, field, page, tg ? referralRewards : undefined)
  const bills = found.list.flatMap(({ log }) => log.record_id ?? [])
  const paid = await shop.tx.select().from(record_pay).where(inArray(record_pay.record_id, bills)).orderBy(record_pay.id)
  const methods = (bill: Id | null) => paid.filter(({ record_id }) => record_id === bill)
  return {
    ...found,
    list: found.list.map(({ log: { id, record_id, type_name, value, after, refund, created_at, remark }, admin, from_user }) => ({
      id,
      type_name,
      value,
      after,
      remark,
      from_user,
      refund: refund ? 1 : 0,
      store_admin: admin && { name: admin.name, is_admin: admin.is_admin ? 1 : 0 },
      created_at: timeText(created_at),
      payment_method: methods(record_id).map(({ payment_id }) => ({ payment_method: methodNames[payment_id] })),
    })),
  }
}

export default calls<LogCalls>({
  '/users/integral/log': { input: z.object({ ...page, user_id: id }), run: pointsLog },
  '/users/log': {
    input: z.object({ ...page, users_id: id, field: z.enum(['money', 'money_reward', 'arrears']).optional(), tg: flag.optional() }),
    run: balanceLog,
  },
})
