// A member as phones see him.
import { hideMobile, type MemberRecord } from '@velmora/contract/members/profile'
import { day } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, eq, isNull, sql } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { placeholder, prepared } from '../../platform/database/prepared'
import { ownRows } from '../../platform/database/rows'
import { dateText, seconds, timeText } from '../../platform/dates'
import { store } from '../../platform/schema'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { levels, users, users_card, users_cars, users_coupon } from '../schema'
import { gradeLasts } from '../standing'

/** A member whom this store may serve. */
export async function readMember(shop: Shop, id: Id) {
  const [member] = await shop.tx
    .select()
    .from(users)
    .where(and(eq(users.id, id), ownRows(shop, users, 'users')))
  return member ?? refuse(notFound)
}

export async function findLevel(shop: Shop, id: Id) {
  const [level] = await shop.tx
    .select()
    .from(levels)
    .where(and(eq(levels.id, id), ownRows(shop, levels, 'users')))
  return level ?? refuse(notFound)
}

/** The number as this account may see it. */
export const shownMobile = (shop: Shop, mobile: string) => (shop.can('mobile') ? mobile : hideMobile(mobile))

/** What is left until a moment, in words. */
export function remaining(end: Date | null, now: Date): string {
  if (!end) return '永久'
  if (end <= now) return '已过期'
  // Whole days, as where they are changed.
  return `${Math.floor((end.getTime() - now.getTime()) / day) || '不足1'}天`
}

/** All plates of a member, joined by ",": the main one first. */
export const platesOf = sql<string>`concat_ws(',', nullif(${users.car_number}, ''),
  (select string_agg(license, ',' order by id) from ${users_cars} where users_id = ${users.id} and deleted_at is null))`

const referrer = alias(users, 'referrer')

const { id, store_id, name, avatar, card_number, remark, openid, parent_id, car_number, insure_remind, users_card_number } = users
const { money, total, money_reward, total_reward, integral, total_integral, arrears, consume } = users
const {
  mobile,
  gender,
  birthday,
  birthday_type,
  password_open,
  is_autograph,
  level_finishtime,
  valid_date,
  dissipate_date,
  insure_expire,
  created_at,
} = users

const selectMembers = prepared(tx =>
  tx
    .select({
      plain: { id, store_id, name, avatar, card_number, remark, openid, parent_id, car_number, insure_remind, users_card_number },
      figures: { money, total, money_reward, total_reward, integral, total_integral, arrears, consume },
      /** What phones see in another form. */
      user: {
        mobile,
        gender,
        birthday,
        birthday_type,
        password_open,
        is_autograph,
        level_finishtime,
        valid_date,
        dissipate_date,
        insure_expire,
        created_at,
      },
      store: { id: store.id, number: store.number },
      level: { id: levels.id, name: levels.name },
      parent: { id: referrer.id, name: referrer.name },
      coupon_number: sql<number>`(select count(*) from ${users_coupon}
        where users_id = ${users.id} and used_at is null and deleted_at is null and expire_time > ${placeholder('now')}::timestamptz)`,
      plates: platesOf,
      holds: sql<boolean>`exists (select from ${users_card} where users_id = ${users.id} and deleted_at is null)`,
    })
    .from(users)
    .innerJoin(store, eq(store.id, users.store_id))
    .leftJoin(levels, and(eq(levels.id, users.level_id), isNull(levels.deleted_at), gradeLasts(placeholder('now'))))
    .leftJoin(referrer, eq(referrer.id, users.parent_id))
    .where(sql`${users.id} = any(${placeholder('ids')})`)
    .prepare('members'),
)

/** The records of these members, in this order. */
export async function memberRecords(shop: Shop, ids: Id[]): Promise<MemberRecord[]> {
  if (!ids.length) return []
  const now = shop.now()
  const rows = await selectMembers(shop.tx, { ids, now: now.toISOString() })
  rows.sort((a, b) => ids.indexOf(a.plain.id) - ids.indexOf(b.plain.id))
  return rows.map(({ plain, figures, user, store, level, parent, plates, coupon_number, holds }) => {
    const lunar = user.birthday_type === 1 && user.birthday
    return {
      store,
      mobile: shownMobile(shop, user.mobile),
      gender: user.gender as MemberRecord['gender'],
      birthday_type: user.birthday_type ? 1 : 0,
      birthday_date: user.birthday,
      lunar_birthday: lunar ? user.birthday.replace(/^(\d+)-(\d+)-(\d+)$/, '$2/$3/$1') : '',
      password_open: user.password_open === 2 ? 2 : 1,
      is_autograph: user.is_autograph === 2 ? 2 : 1,
      level_id: level?.id ?? null,
      level: level ?? {},
      level_finishtime: seconds(user.level_finishtime),
      level_data: level ? 2 : 1,
      parent: parent ?? {},
      valid_date: timeText(user.valid_date),
      is_expire: user.valid_date && user.valid_date <= now ? 1 : 0,
      expire_text: remaining(user.valid_date, now),
      dissipate_date: dateText(user.dissipate_date),
      dissipate: seconds(user.dissipate_date),
      coupon_number,
      type: holds ? 1 : 0,
      car_numbers: [...new Set(plates.split(',').filter(Boolean))].join(','),
      insure_expire: seconds(user.insure_expire),
      created_at: timeText(user.created_at),
      // Last: an object that begins as a copy grows slowly, which a long list shows.
      ...plain,
      ...figures,
    }
  })
}

export async function memberRecord(shop: Shop, id: Id): Promise<MemberRecord> {
  await readMember(shop, id)
  return (await memberRecords(shop, [id]))[0]!
}
