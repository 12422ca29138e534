// What the staff is reminded of: each matter is raised once, and stays until somebody has handled it.
import { CardKind } from '@velmora/contract/codes'
import type { MemberReminder, MemberReminderRow, ReminderCalls, ReminderKind } from '@velmora/contract/members/reminders'
import type { Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, asc, desc, eq, inArray, isNotNull, isNull, max, or, sql, type SQL } from 'drizzle-orm'
import { z } from 'zod'
import { card_items, card_types } from '../../cards/schema'
import { product, shownName } from '../../items/schema'
import type { Tx } from '../../platform/database/database'
import { pageOf } from '../../platform/database/lists'
import { placeholder, prepared } from '../../platform/database/prepared'
import { answersFor, visible } from '../../platform/database/visible'
import { dateText, readTime, seconds } from '../../platform/dates'
import { follower } from '../../platform/followers'
import { calls } from '../../platform/http/calls'
import { count, flag, id, page, text } from '../../platform/input'
import { inEveryStore } from '../../platform/schedule'
import { needRight, refuse, type Shop } from '../../platform/shop'
import { record_product, records } from '../../sales/schema'
import { celebrated } from '../profile/birthdays'
import { readMember, shownMobile } from '../profile/record'
import { users, users_card, users_cars, users_warning } from '../schema'
import { settleFeedback } from './feedback'
import { saveFollowUp } from './follow-ups'

/** Days ahead: birthdays, the two insurances of a vehicle, its inspection. */
const daysAhead = { 3: 3, 8: 30, 9: 30, 10: 90 }
/** What became due while no service ran is still raised so many days later. */
const mostDaysLate = 7

/** Kinds that follow from dates kept of the member: they change with those. */
const datedKinds: ReminderKind[] = [3, 4, 8, 9, 10]
/** Which date of a vehicle a kind is about; its next maintenance stands in its last order. */
const endOf = { 8: 'jiaoqiangxian', 9: 'shangyexian', 10: 'nianjian' } as const

/** What the dates of some members ask for: `day` to raise it, and the `last` on which that still makes sense. */
function dueByDates(now: Date, whose: SQL) {
  const days = Array.from({ length: daysAhead[3] + 1 }, (_, i) => new Date(now.getFullYear(), now.getMonth(), now.getDate() + i, 12))
  const birthdays = days.flatMap(day => {
    const { solar, lunar } = celebrated(day)
    return [...solar.map(born => [0, born]), ...lunar.map(born => [1, born])].map(
      ([type, born]) => sql`(${type}::int, ${born}, ${dateText(day)}::date)`,
    )
  })
  const ofCar = (type: 8 | 9 | 10, end: SQL) => sql`
    union all select who.store_id, who.id, ${type}::int, cars.id, ${end} - ${daysAhead[type]}::int, ${end}
    from who join ${users_cars} as cars on cars.users_id = who.id where cars.deleted_at is null`
  return sql`
    with who as (select * from ${users} where deleted_at is null and ${whose}),
    due (store_id, users_id, type, source_id, day, last) as (
      select who.store_id, who.id, 3, 0::bigint, birthdays.day - ${daysAhead[3]}::int, birthdays.day
      from who join (values ${sql.join(birthdays, sql`, `)}) as birthdays(type, born, day) on type = birthday_type and born = substr(birthday, 6)
      union all select store_id, id, 4, 0, insure_expire::date - insure_remind, insure_expire::date from who
      ${ofCar(8, sql`jiaoqiangxian`)} ${ofCar(9, sql`shangyexian`)} ${ofCar(10, sql`nianjian`)}
    )`
}

/** Raises what has become due by dates, for some members. */
async function raiseDated(tx: Tx, now: Date, whose: SQL) {
  const today = dateText(now)
  await tx.execute(sql`
    ${dueByDates(now, whose)}
    insert into ${users_warning} (store_id, users_id, type, source_id, warning_time, created_at)
    select store_id, users_id, type, source_id, day::timestamptz, ${now.toISOString()}::timestamptz from due
    where day <= ${today}::date and last >= ${today}::date
    on conflict do nothing`)
}

/** Raises return visits, and services that should be had again. */
async function raiseServices(tx: Tx, store: Id, now: Date) {
  const stores = await visible({ tx, store }, 'users')
  const today = dateText(now)
  // The last condition follows from the others: by it an index finds the bills, else each night reads all that there have ever been.
  const dueServices = (type: 1 | 2, days: SQL, extraCondition: SQL, source = sql`${product} as item`) => sql`
    select distinct on (bill.users_id, line.product_id, car.id)
      bill.store_id, bill.users_id, ${type}::int, line.product_id, line.product_id, coalesce(car.id, 0), line.users_card_id,
      (bill.created_at::date + ${days})::timestamptz, ${now.toISOString()}::timestamptz
    from ${source}
    join ${record_product} as line on line.product_id = item.id
    join ${records} as bill on bill.id = line.record_id
    join ${users} as member on member.id = bill.users_id and member.deleted_at is null and member.store_id = any(${sql.param(stores)}::bigint[])
    left join ${users_cars} as car on car.users_id = bill.users_id and car.license = bill.car_number
    where ${days} > 0 and car.deleted_at is null and bill.store_id = ${store} and bill.refund = 0 and bill.created_at::date + ${days} between ${today}::date - ${mostDaysLate}::int and ${today}::date ${extraCondition}
      and bill.created_at >= ${today}::date - ${mostDaysLate}::int - (select max(${days}) from ${source})
    order by bill.users_id, line.product_id, car.id, bill.created_at desc`
  // Each vehicle of a company has its own services.
  const notSince = sql`and not exists (
    select from ${record_product} as later join ${records} as next on next.id = later.record_id
    where later.product_id = item.id and later.id > line.id and next.users_id = bill.users_id and next.refund = 0
      and (car.id is null or next.car_number in ('', car.license)))`
  // A box set says itself how often its owner should come, while something is left of it.
  const boxSet = sql`${card_types} as sold join ${card_items} as content on content.card_id = sold.id join ${product} as item on item.id = content.product_id`
  const ofBoxSet = sql`and exists (
    select from ${users_card} as held
    where held.id = line.users_card_id and held.card_id = sold.id and held.card_type = ${CardKind.boxSet} and held.surplus_number > 0 and held.deleted_at is null)`
  for (const select of [
    dueServices(1, sql`least(item.after_service, 36500)`, sql``),
    dueServices(2, sql`least(item.nursing_cycle, 36500)`, notSince),
    dueServices(2, sql`least(sold.nursing_cycle, 36500)`, sql`${notSince} ${ofBoxSet}`, boxSet),
  ]) {
    await tx.execute(sql`
      insert into ${users_warning} (store_id, users_id, type, source_id, product_id, car_id, users_card_id, warning_time, created_at)
      ${select} on conflict do nothing`)
  }
}

const outdated = prepared(tx =>
  tx
    .select({ id: users_warning.id })
    .from(users_warning)
    .innerJoin(record_product, eq(record_product.product_id, users_warning.product_id))
    .innerJoin(records, eq(records.id, record_product.record_id))
    .innerJoin(product, eq(product.id, users_warning.product_id))
    .leftJoin(users_cars, eq(users_cars.id, users_warning.car_id))
    .where(
      and(
        eq(records.id, placeholder('bill')),
        eq(users_warning.users_id, placeholder('member')),
        isNull(users_warning.done_at),
        isNull(users_warning.deleted_at),
        or(isNull(users_cars.id), eq(records.car_number, ''), eq(records.car_number, users_cars.license)),
        or(
          and(eq(records.refund, 0), eq(users_warning.type, 2)),
          and(
            eq(records.refund, 1),
            sql`${users_warning.warning_time}::date - ${records.created_at}::date = case ${users_warning.type} when 1 then ${product.after_service} when 2 then ${product.nursing_cycle} end`,
          ),
        ),
      ),
    )
    .prepare('outdated_reminders'),
)

/** Whoever has come need not be asked to come, and nobody is asked about a service that was taken back. */
export const dropOutdated = follower({
  name: 'reminders',
  find: async ({ tx }, { id, users_id }) => (users_id ? outdated(tx, { bill: id, member: users_id }) : undefined),
  async run({ tx }, _bill, found) {
    const ids = found.map(({ id }) => id)
    await tx.delete(users_warning).where(inArray(users_warning.id, ids))
  },
})

/** Raises what another area knows to be due. */
export async function addReminders(
  { tx, store, now }: Pick<Shop, 'tx' | 'store' | 'now'>,
  due: { users_id: Id; type: ReminderKind; source_id: Id; warning_time: Date }[],
) {
  const rows = due.map(row => ({ ...row, store_id: store, created_at: now() }))
  if (rows.length) await tx.insert(users_warning).values(rows).onConflictDoNothing()
}

/** The car that was to come for its maintenance has had it. */
export async function dropUpkeep({ tx }: Pick<Shop, 'tx'>, users_id: Id, license: string) {
  const vehicle = tx
    .select({ id: users_cars.id })
    .from(users_cars)
    .where(and(eq(users_cars.users_id, users_id), eq(users_cars.license, license)))
  await tx
    .delete(users_warning)
    .where(
      and(
        eq(users_warning.users_id, users_id),
        eq(users_warning.type, 6),
        license ? inArray(users_warning.source_id, vehicle) : eq(users_warning.source_id, 0),
        isNull(users_warning.done_at),
        isNull(users_warning.deleted_at),
      ),
    )
}

export const remind = inEveryStore('reminders', ({ tx, store, now }) => raiseAll(tx, store, now()))

/** Raises whatever is due by now. */
export async function raiseAll(tx: Tx, store: Id, now: Date) {
  await raiseDated(tx, now, answersFor({ tx, store }, users.store_id))
  await raiseServices(tx, store, now)
}

/** After a member's dates have changed: what was raised for the old ones goes, but no inspection that is overdue. */
export async function renewReminders({ tx, now }: Shop, users_id: Id) {
  const open = and(
    eq(users_warning.users_id, users_id),
    inArray(users_warning.type, datedKinds),
    isNull(users_warning.done_at),
    isNull(users_warning.deleted_at),
  )
  const his = eq(users.id, users_id)
  await tx.execute(sql`
    ${dueByDates(now(), his)}
    delete from ${users_warning} where ${open} and not exists (
      select from due where due.type = ${users_warning.type} and due.source_id = ${users_warning.source_id} and due.day = ${users_warning.warning_time}::date)`)
  await raiseDated(tx, now(), his)
}

/** Those of members whom this store serves, too: one of another store may have been raised here while they were shared. */
async function visibleWarnings(shop: Shop) {
  const stores = await visible(shop, 'users')
  const members = and(isNull(users.deleted_at), inArray(users.store_id, stores))
  return and(members, isNull(users_warning.deleted_at), inArray(users_warning.store_id, stores))
}

/** How many are open, counted no further than that. */
export async function countWarnings(shop: Shop, most?: number): Promise<{ count: number }> {
  const open = shop.tx
    .select({ id: users_warning.id })
    .from(users_warning)
    .innerJoin(users, eq(users.id, users_warning.users_id))
    .where(and(await visibleWarnings(shop), isNull(users_warning.done_at)))
    .$dynamic()
  return { count: await shop.tx.$count((most ? open.limit(most) : open).as('open')) }
}

/** Members with something to be done, or with something that was done; the latest first. */
async function listWarnings(
  shop: Shop,
  { status, page, limit }: { status?: 0 | 1; page: number; limit: number },
): Promise<PagedList<MemberReminderRow>> {
  const { tx } = shop
  const condition = and(await visibleWarnings(shop), status ? isNotNull(users_warning.done_at) : isNull(users_warning.done_at))
  const latest = status ? users_warning.done_at : users_warning.warning_time
  const rows = await tx
    .select({
      users: { id: users.id, avatar: users.avatar, name: users.name, mobile: users.mobile },
      dissipate_date: users.dissipate_date,
      type: sql<ReminderKind>`${users_warning.type}`,
      count: sql<number>`count(*)`,
      remark: sql<string>`(array_agg(${users_warning.remark} order by ${latest} desc))[1]`,
    })
    .from(users_warning)
    .innerJoin(users, eq(users.id, users_warning.users_id))
    .where(condition)
    .groupBy(users.id, users_warning.type)
    .orderBy(desc(max(latest)), desc(users.id))
    .limit(limit)
    .offset((page - 1) * limit)
  const [all] = await tx
    .select({ total: sql<number>`count(distinct (${users_warning.users_id}, ${users_warning.type}))` })
    .from(users_warning)
    .innerJoin(users, eq(users.id, users_warning.users_id))
    .where(condition)
  return {
    ...all!,
    current_page: page,
    list: rows.map(row => ({
      ...row,
      users: { ...row.users, mobile: shownMobile(shop, row.users.mobile) },
      dissipate_date: dateText(row.dissipate_date),
    })),
  }
}

/** What is to be done about one member, the first due first. */
async function warningsOf(shop: Shop, { users_id, ...page }: PageQuery & { users_id: Id }): Promise<PagedList<MemberReminder>> {
  const member = await readMember(shop, users_id)
  const { tx } = shop
  const condition = and(eq(users_warning.users_id, users_id), isNull(users_warning.done_at), isNull(users_warning.deleted_at))
  const rows = tx
    .select({
      warning: users_warning,
      item: shownName(),
      card: { card_type: users_card.card_type, card: users_card.card },
      car: users_cars,
    })
    .from(users_warning)
    .leftJoin(product, eq(product.id, users_warning.product_id))
    .leftJoin(users_card, eq(users_card.id, users_warning.users_card_id))
    .leftJoin(
      users_cars,
      eq(
        users_cars.id,
        sql`case when ${inArray(users_warning.type, [6, 8, 9, 10])} then ${users_warning.source_id} else ${users_warning.car_id} end`,
      ),
    )
  const order = [asc(users_warning.warning_time), asc(users_warning.id)]
  const found = await pageOf(shop, users_warning, condition, page, { order, rows })
  const vehicleInsurance = { license: member.car_number, end: dateText(member.insure_expire) }
  const dates = { birthday: seconds(readTime(member.birthday) ?? null), insure_expire: seconds(member.insure_expire) }
  return {
    ...found,
    list: found.list.map(({ warning, item, card, car }) => ({
      id: warning.id,
      type: warning.type,
      product: item ? { name: item } : null,
      users: dates,
      car:
        warning.type === 4
          ? vehicleInsurance
          : car && {
              license: car.license,
              end: warning.type === 6 ? dateText(warning.warning_time) : (car[endOf[warning.type as keyof typeof endOf]] ?? ''),
            },
      card: card && { card_type: card.card_type },
      card_name: card?.card.name ?? '',
      warning_time: seconds(warning.warning_time),
    })),
  }
}

export async function handleWarning(shop: Shop, { id, remark = '' }: { id: Id; remark?: string }): Promise<null> {
  const done = await shop.tx
    .update(users_warning)
    .set({ done_at: shop.now(), remark })
    .where(and(eq(users_warning.id, id), isNull(users_warning.done_at), inArray(users_warning.store_id, await visible(shop, 'users'))))
    .returning({ users_id: users_warning.users_id })
  const [{ users_id } = refuse('该提醒已处理')] = done
  // Whoever serves him next looks for it among the other notes.
  if (remark) await saveFollowUp(shop, { users_id, content: remark })
  return null
}

/** Clears the list of what is to be done and that of what was done. */
async function clearWarnings(shop: Shop): Promise<null> {
  await shop.tx
    .update(users_warning)
    .set({ deleted_at: shop.now() })
    .where(and(isNull(users_warning.deleted_at), inArray(users_warning.store_id, await visible(shop, 'users'))))
  return null
}

const memberFeedback = 5

/** A member's feedback, or what a reminder is about. */
function handleMatter(shop: Shop, { type, ...sent }: { id: Id; remark?: string; type?: number }) {
  if (type !== memberFeedback) return handleWarning(shop, sent)
  needRight(shop, 'memberFeedback')
  return settleFeedback(shop, sent)
}

export default calls<ReminderCalls>({
  '/users/warning/count': { run: shop => countWarnings(shop) },
  '/users/warning/list1': { input: z.object({ ...page, status: flag.optional() }), run: listWarnings },
  '/users/warning/list2': { input: z.object({ ...page, users_id: id }), run: warningsOf },
  '/users/warning/clear': {
    writes: true,
    anybody: 'what was sent says which right it takes',
    done: '处理成功',
    input: z.object({ id, remark: text(2000).optional(), type: count }),
    run: handleMatter,
  },
  '/users/warning/clearAll': { writes: true, anybody: 'everybody at the counter may', run: clearWarnings },
})
