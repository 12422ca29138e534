// What a member gets for what he spends: points, and a better grade.
import { day } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq, gt, isNull, lte, or } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { pointRules } from '../../members/points'
import { levels, users } from '../../members/schema'
import { gradeLasts, gradesOf, setGrades, type Grade } from '../../members/standing'
import { placeholder, prepared } from '../../platform/database/prepared'
import { isVisible } from '../../platform/database/visible'
import { Decimal, sum } from '../../platform/money'
import type { Shop } from '../../platform/shop'
import { moveForBill, type RecordRow } from './write-record'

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
  await moveForBill(shop, record)({ field: 'integral', value, expire_time })
}

/** The grade that counts for a member now. */
export async function currentGrade({ tx, now }: Shop, users_id: Id) {
  const [found] = await tx
    .select({ grade: levels })
    .from(users)
    .innerJoin(levels, eq(levels.id, users.level_id))
    .where(and(eq(users.id, users_id), isNull(levels.deleted_at), gradeLasts(now())))
  return found?.grade
}

const better = alias(levels, 'better')

const findBetter = prepared(tx =>
  tx
    .select({ level_id: better.id, reached: better.money })
    .from(users)
    .leftJoin(levels, and(eq(levels.id, users.level_id), isNull(levels.deleted_at), gradeLasts(placeholder('now'))))
    .innerJoin(
      better,
      and(
        isVisible({ tx, store: placeholder('store') }, 'users', better.store_id),
        isNull(better.deleted_at),
        eq(better.self_advance, 1),
        lte(better.money, users.consume),
      ),
    )
    .where(and(eq(users.id, placeholder('id')), or(isNull(levels.id), and(eq(levels.self_advance, 1), gt(better.money, levels.money)))))
    .orderBy(desc(better.money), better.id)
    .limit(1)
    .prepare('better_grade'),
)

/** Lets a member rise to the highest grade that his consumption has reached, unless his own is one that is given by hand. */
export async function raiseGrade(shop: Shop, users_id: Id) {
  const [reached] = await findBetter(shop.tx, { id: users_id, store: shop.store, now: shop.now() })
  if (reached) await giveGrade(shop, users_id, { ...reached, until: null })
}

export async function giveGrade({ tx }: Shop, users_id: Id, grade: Grade) {
  // A card type may outlive its grade.
  if (!(await tx.$count(levels, and(eq(levels.id, grade.level_id), isNull(levels.deleted_at))))) return
  await setGrades(tx, users_id, [...(await gradesOf(tx, users_id)), grade])
}

/** Takes a grade back, whichever came since. What he has consumed may no longer reach one, or a lower one. */
export async function takeBackGrade(shop: Shop, users_id: Id, isGone: (grade: Grade) => boolean) {
  const { tx } = shop
  const [member] = await tx.select({ consume: users.consume }).from(users).where(eq(users.id, users_id))
  const grades = await gradesOf(tx, users_id)
  const left = grades.filter(grade => !isGone(grade) && Number(grade.reached ?? 0) <= Number(member!.consume))
  if (left.length === grades.length) return
  await setGrades(tx, users_id, left)
  await raiseGrade(shop, users_id)
}
