// The words in which a laundry describes garments, and the hangers on which they wait.
import type { Call, Id, Money, PageQuery } from '../wire'

/** What a laundry keeps lists of: 9 and 11 are its racks. */
export const LaundrySettingType = {
  brand: 1,
  colour: 2,
  flaw: 3,
  effect: 4,
  note: 5,
  demand: 6,
  accessory: 7,
  size: 8,
  addon: 10,
} as const
export type LaundrySettingType = (typeof LaundrySettingType)[keyof typeof LaundrySettingType]

export const laundrySettingNames: Record<LaundrySettingType, string> = {
  1: '品牌',
  2: '颜色',
  3: '瑕疵',
  4: '效果',
  5: '注意事项',
  6: '要求',
  7: '附件',
  8: '尺码',
  10: '附加服务',
}

export interface LaundryParam {
  id: Id
  type: LaundrySettingType
  type_name: string
  name: string
  code: string
  image: string
}

/** A service on top of the washing, with its price. */
export interface LaundryAddon {
  id: Id
  no: string
  name: string
  price: Money
}

export interface LaundryParamForm {
  id?: Id | ''
  type: LaundrySettingType | ''
  name: string
  code?: string
  image?: string
  no?: string
  price?: Money
}

export interface RackCategory {
  id: Id
  name: string
  image: string
}

/** One hanger of a rack. It is free while no garment in the shop hangs there. */
export interface HangerSlot {
  id: Id
  number: number
  free: boolean
}

export interface ClothesRack {
  id: Id
  class_id: Id
  name: string
  start: number
  end: number
  image: string
  numbers: HangerSlot[]
}

/** Where the garments of a product category hang; 0 for nowhere in particular. */
export interface RackAssignment {
  id: Id
  name: string
  stand_class_id: Id | 0
}

export interface LaundrySettingCalls {
  /** Without a type, those of all types. */
  '/clothes/param/list': Call<PageQuery & { type?: LaundrySettingType }, LaundryParam[]>
  '/clothes/param/form': Call<LaundryParamForm>
  '/clothes/param/delete': Call<{ id: Id }>
  '/clothes/param/standAddonList': Call<undefined, LaundryAddon[]>
  '/clothes/param/standAddonForm': Call<LaundryParamForm>
  '/clothes/param/standAddonDelete': Call<{ id: Id }>
  '/clothes/stand/standClassList': Call<undefined, RackCategory[]>
  '/clothes/stand/standClassForm': Call<{ id?: Id | ''; name: string }>
  '/clothes/stand/standClassDelete': Call<{ id: Id }>
  /** Without a category, every rack. Those that are meant for the named item come first. */
  '/clothes/stand/list': Call<{ class_id?: Id; product_id?: Id }, ClothesRack[]>
  '/clothes/stand/form': Call<{ id?: Id | ''; class_id: Id | ''; name: string; start: number | string; end: number | string }>
  '/clothes/stand/delete': Call<{ id: Id }>
  '/clothes/stand/clothesStandList': Call<undefined, RackAssignment[]>
  '/clothes/stand/clothesStandForm': Call<{ product_class_id: Id; stand_class_id: Id | null }>
}
