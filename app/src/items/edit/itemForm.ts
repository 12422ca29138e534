// An item as it is edited, and as it is saved.
import { CountLimit, ProductKind } from '@velmora/contract/codes'
import type { ProductLabelGroup } from '@velmora/contract/items/labels'
import type { SkuRow } from '@velmora/contract/items/products'
import { jsonText, type Flag, type Id } from '@velmora/contract/wire'

/** What a job earns with a box set's services, as the commission screen writes it. */
export interface JobAmount {
  id: Id
  value: string
  zd_money: string
}

/** Both kinds of items; pickers fill in its fields by these names. */
export const emptyItem = () => ({
  name: '',
  price: '',
  vip_price: '',
  cost: '',
  class_id: '' as Id | '',
  describe: '',
  sort: '',
  switchIntegral: false,
  integral: '',
  images: [] as string[],
  details_images: [] as string[],
  nursing_cycle: '',
  wx_price_type: 0 as Flag,

  // of goods
  classification: '',
  stock: '',
  old_stock: '',
  bar_code: '',
  Company: '',
  unit_id: '' as Id | '',
  label_group: '' as ProductLabelGroup | '',
  label_group_id: '' as Id | '',
  specs: '',
  attr_name: '',
  is_taohe: 0 as Flag,
  taohe_num: '',
  /** 1: as many services as `taohe_num` says; 2: until the box is used up. */
  number_type: CountLimit.counted as CountLimit,
  job_set: [] as JobAmount[],
  compute_mode: '' as 1 | 2 | '',

  // of services
  Xclassification: '',
  duration: '',
  after_service: '',
})

export type ItemForm = ReturnType<typeof emptyItem>

/** A figure as it is typed: nothing for none. */
const typed = (figure: number) => (figure ? String(figure) : '')

export function formOf(row: SkuRow): ItemForm {
  const { name, price, images, details_images, describe, wx_price_type, bar_code, specs, attr_name, is_taohe, number_type, compute_mode } =
    row
  const category = row.class?.name ?? ''
  const stock = String(row.stock)
  return {
    name,
    price,
    vip_price: row.vip_price ?? '',
    cost: row.cost ?? '',
    class_id: row.class_id ?? '',
    describe,
    sort: String(row.sort ?? ''),
    switchIntegral: row.integral > 0,
    integral: typed(row.integral),
    images,
    details_images,
    nursing_cycle: typed(row.nursing_cycle),
    wx_price_type,
    classification: category,
    stock,
    old_stock: stock,
    bar_code,
    Company: row.unit?.name ?? '',
    unit_id: row.unit_id ?? '',
    label_group: row.label_group ?? '',
    label_group_id: row.label_group_id ?? '',
    specs,
    attr_name,
    is_taohe,
    taohe_num: typed(row.taohe_num),
    number_type,
    job_set: row.job_set.map(({ job_id, money, zd_money }) => ({ id: job_id, value: money, zd_money })),
    compute_mode,
    Xclassification: category,
    duration: typed(row.duration),
    after_service: typed(row.after_service),
  }
}

/** Why an item with one set of prices cannot be saved yet. */
export function problemOf(item: ItemForm, kind: ProductKind): string | void {
  if (!item.price) return '请输入销售价格'
  if (item.is_taohe) {
    if (item.number_type === CountLimit.counted && !(Number(item.taohe_num) > 0)) return '请输入服务次数'
  } else if (item.switchIntegral && !(Number(item.integral) > 0)) {
    return `请输入兑换本${kind === ProductKind.goods ? '商品' : '服务'}所需积分或关闭积分兑换开关`
  }
}

export function bodyOf(item: ItemForm, kind: ProductKind) {
  return {
    ...item,
    type: kind,
    integral: item.switchIntegral && !item.is_taohe ? item.integral : 0,
    images: jsonText(item.images),
    details_images: jsonText(item.details_images),
    job_set: jsonText(item.job_set.map(({ id, value, zd_money }) => ({ job_id: id, money: value, zd_money }))),
  }
}
