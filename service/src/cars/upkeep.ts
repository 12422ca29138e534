// Tells the store, and the customer, when a car should come again.
import { and, desc, eq, inArray, isNotNull, isNull, lte, or, sql } from 'drizzle-orm'
import { addReminders } from '../members/care/reminders'
import { users, users_cars } from '../members/schema'
import { writeTo } from '../messaging/outgoing'
import { idsOf } from '../platform/database/rows'
import { dateText, readTime } from '../platform/dates'
import { filledText } from '../platform/outside/texts'
import { inEveryStore } from '../platform/schedule'
import { store } from '../platform/schema'
import type { Shop } from '../platform/shop'
import { car_order } from './schema'

/** A car's latest plan counts: a repair in between, for which nobody chose one, leaves it as it is. */
async function dueIn({ tx, store: storeId, now }: Shop) {
  const plate = sql`coalesce(nullif(${car_order.car_number}, ''), ${car_order.users_id}::text)`
  const latest = tx
    .selectDistinctOn([plate])
    .from(car_order)
    .where(
      and(
        eq(car_order.store_id, storeId),
        isNull(car_order.deleted_at),
        or(isNotNull(car_order.next_upkeep_time), eq(car_order.send_upkeep_notify, 1)),
      ),
    )
    .orderBy(plate, desc(car_order.id))
    .as('latest')
  const vehicle = tx
    .select({ id: users_cars.id, deleted_at: users_cars.deleted_at })
    .from(users_cars)
    .where(and(eq(users_cars.users_id, latest.users_id), eq(users_cars.license, latest.car_number)))
    .orderBy(isNotNull(users_cars.deleted_at), desc(users_cars.id))
    .limit(1)
    .as('vehicle')
  const { id, users_id, car_number, next_upkeep_time: day } = latest
  return tx
    .select({ id, users_id, car_number, day, openid: users.openid, vehicle: vehicle.id, store: store.nickname })
    .from(latest)
    .innerJoin(store, eq(store.id, latest.store_id))
    .innerJoin(users, and(eq(users.id, users_id), isNull(users.deleted_at)))
    .leftJoinLateral(vehicle, sql`true`)
    .where(
      and(
        eq(latest.send_upkeep_notify, 1),
        lte(day, dateText(now())),
        sql`${latest.upkeep_told} is distinct from ${day}`,
        // He may have sold it.
        isNull(vehicle.deleted_at),
      ),
    )
}

async function tellOfUpkeep(shop: Shop) {
  const due = await dueIn(shop)
  if (!due.length) return
  await addReminders(
    shop,
    due.map(({ users_id, vehicle, day }) => ({ users_id, type: 6, source_id: vehicle ?? 0, warning_time: readTime(day)! })),
  )
  await writeTo(
    shop,
    { kind: 'wechat', about: '保养提醒' },
    due.map(({ openid, store, car_number }) => ({ to: openid, ...filledText('car_upkeep', { store, car: car_number || '爱车' }) })),
  )
  await shop.tx
    .update(car_order)
    .set({ upkeep_told: sql`next_upkeep_time` })
    .where(inArray(car_order.id, idsOf(due)))
}

export const remindUpkeep = inEveryStore('upkeep', tellOfUpkeep, 'morning')
