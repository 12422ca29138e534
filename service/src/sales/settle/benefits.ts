// What a member gets for what he spends: points, and a better grade.
import { day } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq, gt, isNull, lte, or, sql } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { levels, users } from '../../members/schema'
import { setStanding, standingOf } from '../../members/standing'
import { prepared } from '../../platform/database/prepared'
import { Decimal, sum } from '../../platform/money'
import type { Shop } from '../../platform/shop'
import { pointRules } from '../../settings/points'
import { records } from '../schema'
import { entries, type RecordRow } from './write-record'

/** `spent`: yuan by what they were spent on. */
export async function givePoints(
  shop: Shop,
  record: RecordRow,
  spent: { card?: Decimal.Value; use_card?: Decimal.Value; sell?: Decimal.Value },
) {
  const rules = await pointRules(shop)
  if (Number(rules.is_open) !== 1) return
  const points = (yuan: Decimal.Value = 0, each: string) => (Number(each) > 0 ? new Decimal(yuan).div(each).floor() : 0)
  const value = sum([
    points(spent.card, rules.card_money),
    points(spent.use_card, rules.use_card_money),
    points(spent.sell, rules.sell_money),
  ])
  const days = Math.min(Number(rules.expire_days), 36_500)
  const expire_time = days > 0 ? new Date(record.created_at.getTime() + days * day) : undefined
  await entries(shop, record)({ field: 'integral', value, expire_time })
}

/** The grade that counts for a member now. */
export async function currentGrade({ tx, now }: Shop, users_id: Id) {
  const [found] = await tx
    .select({ grade: levels })
    .from(users)
    .innerJoin(levels, eq(levels.id, users.level_id))
    .where(and(eq(users.id, users_id), isNull(levels.deleted_at), or(isNull(users.level_finishtime), gt(users.level_finishtime, now()))))
  return found?.grade
}

const better = alias(levels, 'better')

const findBetter = prepared(tx =>
  tx
    .select({ id: better.id })
    .from(users)
    .leftJoin(
      levels,
      and(
        eq(levels.id, users.level_id),
        isNull(levels.deleted_at),
        or(isNull(users.level_finishtime), gt(users.level_finishtime, sql.placeholder('now'))),
      ),
    )
    .innerJoin(
      better,
      and(eq(better.store_id, users.store_id), isNull(better.deleted_at), eq(better.self_advance, 1), lte(better.money, users.consume)),
    )
    .where(and(eq(users.id, sql.placeholder('id')), or(isNull(levels.id), and(eq(levels.self_advance, 1), gt(better.money, levels.money)))))
    .orderBy(desc(better.money), better.id)
    .limit(1)
    .prepare('better_grade'),
)

/** Lets a member rise to the highest grade that his consumption has reached, unless his own is one that is given by hand. */
export async function raiseGrade(shop: Shop, record: RecordRow) {
  const [reached] = await findBetter(shop.tx, { id: record.users_id, now: shop.now() })
  if (reached) await giveGrade(shop, record, reached.id)
}

/** Gives a grade, and remembers the one before in case the bill is refunded. */
export async function giveGrade({ tx }: Shop, record: RecordRow, given: Id, until: Date | null = null) {
  // A card type may outlive its grade.
  if (!(await tx.$count(levels, and(eq(levels.id, given), isNull(levels.deleted_at))))) return
  const { level_id, level_finishtime } = await standingOf(tx, record.users_id!)
  if (level_id === given && level_finishtime?.getTime() === until?.getTime()) return
  await setStanding(tx, record.users_id!, { level_id: given, level_finishtime: until })
  const grade = { given, before: level_id, level_finishtime: level_finishtime?.toISOString() ?? null }
  await tx.update(records).set({ grade }).where(eq(records.id, record.id))
}
