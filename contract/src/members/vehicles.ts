import type { Call, Id, JsonText } from '../wire'
import type { CustomField, FieldValue } from './fields'

export interface VehicleRecord {
  id: Id
  user_id: Id
  license: string
  model: string
  vin: string
  vin_image: string
  engine_no: string
  /** Ends of the compulsory and the commercial insurance, and the next inspection: dates as text. */
  jiaoqiangxian: string
  shangyexian: string
  nianjian: string
  images: string[]
  field: CustomField[]
}

export type VehicleForm = Partial<Omit<VehicleRecord, 'user_id' | 'field' | 'jiaoqiangxian' | 'shangyexian' | 'nianjian'>> & {
  jiaoqiangxian?: string | null
  shangyexian?: string | null
  nianjian?: string | null
  field?: FieldValue[]
  /** The plate under which it was saved before; without a new one it is no vehicle of his. */
  was?: string
}

export interface VehicleCalls {
  '/users/cars': Call<{ user_id: Id }, VehicleRecord[]>
  '/users/cars/detail': Call<{ id: Id }, { car: VehicleRecord; field: CustomField[] }>
  '/users/cars/form': Call<
    Omit<VehicleForm, 'was' | 'images' | 'field'> & { user_id: Id; images?: JsonText<string[]>; field?: JsonText<FieldValue[]> }
  >
  '/users/cars/delete': Call<{ id: Id }>
}
