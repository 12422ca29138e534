// A vehicle as forms edit it.
import type { CustomField } from '@velmora/contract/members/fields'
import type { MemberRecord } from '@velmora/contract/members/profile'
import type { VehicleForm, VehicleRecord } from '@velmora/contract/members/vehicles'

export interface VehicleDraft extends Omit<VehicleRecord, 'id' | 'user_id'> {
  /** Whether more than its plate and model is seen. */
  show: boolean
}

/** An empty vehicle with the same fields as another. */
export const newVehicle = (license = '', fields: CustomField[] = []): VehicleDraft => ({
  license,
  model: '',
  vin: '',
  vin_image: '',
  engine_no: '',
  jiaoqiangxian: '',
  shangyexian: '',
  nianjian: '',
  images: [],
  field: fields.map(field => ({ ...field, value: '' })),
  show: false,
})

/** Those that have a plate, as they are sent, or had one when they were sent before. */
export const vehiclesToSend = (cars: VehicleDraft[], before: VehicleDraft[] = []): VehicleForm[] =>
  cars
    .map(({ show: _, field, ...car }, index) => ({
      ...car,
      was: before[index]?.license || undefined,
      field: field.map(({ id, value }) => ({ id, value })),
    }))
    .filter(({ license, was }) => license || was)

/** Whether something was typed of a new vehicle that has no plate: it would not be sent. */
export const lacksPlate = (cars: VehicleDraft[], before: VehicleDraft[] = []) =>
  cars.some(({ license, show: _, images, field, ...typed }, index) => {
    const more = [...Object.values(typed), ...images, ...field.map(({ value }) => value)]
    return !license && !before[index]?.license && more.some(Boolean)
  })

/** The vehicles that a bill can be about: the one that was named before, and the member's own. */
export const platesOf = (member?: Pick<MemberRecord, 'car_numbers'>, named = ''): string[] =>
  [...new Set([named, ...(member?.car_numbers ?? '').split(',')])].filter(Boolean)
