// The vehicles of members. Each plate that a member is known by is one of them.
import type { VehicleCalls, VehicleForm, VehicleRecord } from '@velmora/contract/members/vehicles'
import type { Id } from '@velmora/contract/wire'
import { and, eq, gt, isNull, or } from 'drizzle-orm'
import { z } from 'zod'
import { idsOf } from '../../platform/database/rows'
import { calls, type Read } from '../../platform/http/calls'
import { day, id, json, lines, maybe, text } from '../../platform/input'
import { needRight, notFound, refuse, type Shop } from '../../platform/shop'
import { renewReminders } from '../care/reminders'
import { users, users_cars } from '../schema'
import { fieldsOf, fieldValues, saveValues, valuesOf } from './fields'
import { indexForSearch } from './list'
import { readMember } from './record'

type Vehicle = typeof users_cars.$inferSelect

const vehiclesIn = ({ tx }: Pick<Shop, 'tx'>, users_id: Id) =>
  tx
    .select()
    .from(users_cars)
    .where(and(eq(users_cars.users_id, users_id), isNull(users_cars.deleted_at)))
    .orderBy(users_cars.id)

async function recordsOf(shop: Shop, cars: Vehicle[]): Promise<VehicleRecord[]> {
  const ids = idsOf(cars)
  const values = await valuesOf(shop, 3, ids)
  return cars.map(({ id, users_id, license, model, vin, vin_image, engine_no, jiaoqiangxian, shangyexian, nianjian, images }) => ({
    id,
    user_id: users_id,
    license,
    model,
    vin,
    vin_image,
    engine_no,
    images,
    jiaoqiangxian: jiaoqiangxian ?? '',
    shangyexian: shangyexian ?? '',
    nianjian: nianjian ?? '',
    field: values.get(id)!,
  }))
}

async function vehiclesOf(shop: Shop, { user_id }: { user_id: Id }): Promise<VehicleRecord[]> {
  await readMember(shop, user_id)
  return recordsOf(shop, await vehiclesIn(shop, user_id))
}

/** Adds vehicles, or changes those that he has: a form that is saved again brings the same plates again. */
export async function saveVehicles(shop: Shop, users_id: Id, cars: VehicleForm[]) {
  const { tx, store, now } = shop
  for (const { id, field, license = '', was = license, ...rest } of cars) {
    const vehicles = await vehiclesIn(shop, users_id)
    const withPlate = (plate: string) => vehicles.find(car => car.license === plate)
    const old = id ? vehicles.find(car => car.id === id) : (withPlate(was) ?? withPlate(license))
    if (!old && !license) continue
    const [saved] = old
      ? await tx
          .update(users_cars)
          .set(license ? { ...rest, license } : { deleted_at: now() })
          .where(eq(users_cars.id, old.id))
          .returning({ id: users_cars.id })
      : await tx
          .insert(users_cars)
          .values({ ...rest, license, users_id, store_id: store, created_at: now() })
          .returning({ id: users_cars.id })
    if (old && old.license !== license) {
      await tx
        .update(users)
        .set({ car_number: license })
        .where(and(eq(users.id, users_id), eq(users.car_number, old.license)))
      if (license) for (const hear of shop.hooks.afterPlateChange) await hear(shop, users_id, old.license, license)
    }
    if (field && license) await saveValues(shop, 3, saved!.id, field)
  }
}

/** Says no more of a vehicle than its plate. */
export const isBare = ({ license, ...rest }: VehicleForm) => !!license && Object.values(rest).every(value => value === undefined)

/** What the plates in a member's form mean for his vehicles: those that it no longer names are removed. */
export async function namedPlates(
  shop: Shop,
  form: { car_number?: string; car_numbers?: string },
  before?: { id: Id; car_number: string },
): Promise<VehicleForm[]> {
  if (form.car_number === undefined && form.car_numbers === undefined) return []
  const his = before ? (await vehiclesIn(shop, before.id)).map(({ license }) => license) : []
  const was = before?.car_number ?? ''
  const main = form.car_number ?? was
  const others = form.car_numbers?.split(',') ?? his.filter(plate => plate !== was)
  const named = [...new Set([main, ...others])].filter(Boolean)
  const gone = his.filter(plate => !named.includes(plate))
  return [
    // Typed over, it still is the same vehicle.
    ...(gone.includes(was) && main && !his.includes(main) ? [{ license: main, was }] : []),
    ...named.filter(plate => !his.includes(plate)).map(license => ({ license })),
    ...gone.map(was => ({ license: '', was })),
  ]
}

async function ownVehicle(shop: Shop, id: Id): Promise<Vehicle> {
  const [car] = await shop.tx
    .select()
    .from(users_cars)
    .where(and(eq(users_cars.id, id), isNull(users_cars.deleted_at)))
  if (!car) refuse(notFound)
  await readMember(shop, car.users_id)
  return car
}

async function details(shop: Shop, { id }: { id: Id }) {
  const [car] = await recordsOf(shop, [await ownVehicle(shop, id)])
  return { car: car!, field: car!.field }
}

async function save(shop: Shop, { user_id, ...car }: Read<VehicleCalls['/users/cars/form']['sent']>): Promise<null> {
  if (car.id || !shop.can('scanCarLicense')) needRight(shop, 'editMember')
  const users_id = car.id ? (await ownVehicle(shop, car.id)).users_id : (await readMember(shop, user_id)).id
  if ((await vehiclesIn(shop, users_id)).some(({ id, license }) => license === car.license && id !== car.id)) refuse('该会员已有此车牌')
  // Of the store's own fields it names those that hold something.
  const fields = car.field && [...(await fieldsOf(shop, 3)).map(({ id }) => ({ id, value: '' })), ...car.field]
  return updateVehicle(shop, users_id, { ...car, field: fields })
}

async function remove(shop: Shop, { id }: { id: Id }): Promise<null> {
  return updateVehicle(shop, (await ownVehicle(shop, id)).users_id, { id, license: '' })
}

async function updateVehicle(shop: Shop, users_id: Id, car: VehicleForm) {
  await saveVehicles(shop, users_id, [car])
  await indexForSearch(shop, users_id)
  await renewReminders(shop, users_id)
  return null
}

/** A plate that was typed for him elsewhere: he is found by it from now on, and reminders name it. What he has sold since stays sold. */
export async function notePlate(shop: Shop, users_id: Id, license: string, typed: Date) {
  if (!license) return
  const [known] = await shop.tx
    .select({ id: users_cars.id })
    .from(users_cars)
    .where(
      and(
        eq(users_cars.users_id, users_id),
        eq(users_cars.license, license),
        or(isNull(users_cars.deleted_at), gt(users_cars.deleted_at, typed)),
      ),
    )
    .limit(1)
  if (!known) await updateVehicle(shop, users_id, { license })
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
  '/users/cars/detail': { input: z.object({ id }), run: details },
  '/users/cars/form': {
    writes: true,
    anybody: 'whether it is a new one says which right it takes',
    done: '保存成功',
    input: vehicle.extend({
      id: maybe(id),
      user_id: id,
      license: text(20, 1, '请填写车牌'),
      images: json(lines(text(500), 50), []).optional(),
      field: json(fieldValues, []).optional(),
    }),
    run: save,
  },
  '/users/cars/delete': { writes: true, right: 'editMember', done: '删除成功', input: z.object({ id }), run: remove },
})
