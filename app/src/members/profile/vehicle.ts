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

/** Those that have a plate, as they are sent. */
export const vehiclesToSend = (cars: VehicleDraft[]): VehicleForm[] =>
  cars
    .filter(({ license }) => license)
    .map(({ show: _, field, ...car }) => ({ ...car, field: field.map(({ id, value }) => ({ id, value })) }))

/** The vehicles that a bill can be about: the one that was named before, and the member's own. */
export const platesOf = (member?: Pick<MemberRecord, 'car_numbers'>, named = ''): string[] =>
  [...new Set([named, ...(member?.car_numbers ?? '').split(',')])].filter(Boolean)
