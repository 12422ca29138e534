import type { VehicleForm, VehicleRecord } from '@velmora/contract/members'
import type { Id } from '@velmora/contract/wire'
import { and, eq, isNull } from 'drizzle-orm'
import type { Shop } from '../platform/shop'
import { saveValues, valuesOf } from './fields'
import { readMember } from './record'
import { users_cars } from './schema'

export async function vehiclesOf(shop: Shop, { user_id }: { user_id: Id }): Promise<VehicleRecord[]> {
  await readMember(shop, user_id)
  const cars = await shop.tx
    .select()
    .from(users_cars)
    .where(and(eq(users_cars.users_id, user_id), isNull(users_cars.deleted_at)))
    .orderBy(users_cars.id)
  const values = await valuesOf(shop, 3, cars.map(({ id }) => id))
  return cars.map(({ id, license, model, vin, vin_image, engine_no, jiaoqiangxian, shangyexian, nianjian, images }) => ({
    ...{ id, user_id, license, model, vin, vin_image, engine_no, images },
    jiaoqiangxian: jiaoqiangxian ?? '',
    shangyexian: shangyexian ?? '',
    nianjian: nianjian ?? '',
    field: values.get(id)!,
  }))
}

/** Adds vehicles, or changes those that he has: a form that is saved again brings the same plates again. */
export async function saveVehicles({ tx, store, now, ...shop }: Shop, users_id: Id, cars: VehicleForm[]) {
  for (const { id, field, license, ...rest } of cars) {
    if (!license) continue
    const car = { ...rest, license }
    const [old] = await tx
      .update(users_cars)
      .set(car)
      .where(and(eq(users_cars.users_id, users_id), id ? eq(users_cars.id, id) : eq(users_cars.license, license), isNull(users_cars.deleted_at)))
      .returning({ id: users_cars.id })
    const [made] = old ? [old] : await tx.insert(users_cars).values({ ...car, users_id, store_id: store, created_at: now() }).returning({ id: users_cars.id })
    if (field) await saveValues({ tx, store, now, ...shop }, 3, made!.id, field)
  }
}
