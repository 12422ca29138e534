import type { VehicleCalls, VehicleForm, VehicleRecord } from '@velmora/contract/members/vehicles'
import type { Id } from '@velmora/contract/wire'
import { and, eq, isNull } from 'drizzle-orm'
import { z } from 'zod'
import { calls } from '../../platform/http/calls'
import { day, id, lines, text } from '../../platform/input'
import type { Shop } from '../../platform/shop'
import { users_cars } from '../schema'
import { fieldValues, saveValues, valuesOf } from './fields'
import { readMember } from './record'

async function vehiclesOf(shop: Shop, { user_id }: { user_id: Id }): Promise<VehicleRecord[]> {
  await readMember(shop, user_id)
  const cars = await shop.tx
    .select()
    .from(users_cars)
    .where(and(eq(users_cars.users_id, user_id), isNull(users_cars.deleted_at)))
    .orderBy(users_cars.id)
  const values = await valuesOf(
    shop,
    3,
    cars.map(({ id }) => id),
  )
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
  for (const { id, field, license, was = license, ...rest } of cars) {
    if (!was) continue
    const [old] = await tx
      .update(users_cars)
      .set(license ? { ...rest, license } : { deleted_at: now() })
      .where(
        and(eq(users_cars.users_id, users_id), id ? eq(users_cars.id, id) : eq(users_cars.license, was), isNull(users_cars.deleted_at)),
      )
      .returning({ id: users_cars.id })
    if (!license) continue
    const [made] = old
      ? [old]
      : await tx
          .insert(users_cars)
          .values({ ...rest, license, users_id, store_id: store, created_at: now() })
          .returning({ id: users_cars.id })
    if (field) await saveValues({ tx, store, now, ...shop }, 3, made!.id, field)
  }
}

export const vehicle = z.object({
  id: id.optional(),
  license: text(20),
  was: text(20).optional(),
  model: text(100).optional(),
  vin: text(100).optional(),
  vin_image: text(500).optional(),
  engine_no: text(100).optional(),
  jiaoqiangxian: day.optional(),
  shangyexian: day.optional(),
  nianjian: day.optional(),
  images: lines(text(500), 50).optional(),
  field: fieldValues.optional(),
})

export default calls<VehicleCalls>({
  '/users/cars': { input: z.object({ user_id: id }), run: vehiclesOf },
})
