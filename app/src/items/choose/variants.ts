import type { ProductLabel } from '@velmora/contract/items/labels'
import type { SkuRow } from '@velmora/contract/items/products'
import { asMoney, sum } from '@velmora/contract/money'
import type { Money } from '@velmora/contract/wire'

/** One specification of an item, with the labels that the customer chose. */
export interface Variant extends SkuRow {
  addons?: ProductLabel[]
  /** Their names joined by "、", their ids by ",". */
  addon_name?: string
  addon_id?: string
  addon_price?: Money
  /** Without labels. */
  old_price?: Money
}

export function withLabels(item: SkuRow, addons: ProductLabel[]): Variant {
  if (!addons.length) return item
  const addon_price = asMoney(sum(addons.map(label => label.price || 0)))
  return {
    ...item,
    addons,
    addon_name: addons.map(label => label.name).join('、'),
    addon_id: addons.map(label => label.id).join(','),
    addon_price,
    old_price: item.price,
    price: asMoney(sum([item.price, addon_price])),
  }
}

/** What an item comes in, as "容量" with "300ml" and "500ml". Nothing where there is no choice. */
export function specificationsOf(rows: SkuRow[]): { title: string; values: string[] }[] {
  if (rows.length < 2) return []
  const titles = (rows[0]!.attr_title || '规格').split(',')
  const split = ({ attr_name }: SkuRow) => (titles.length === 1 ? [attr_name] : attr_name.split('-'))
  return titles.map((title, place) => ({ title, values: [...new Set(rows.map(row => split(row)[place] ?? ''))] }))
}

/** Undefined where the item does not come in these values. */
export const withValues = (rows: SkuRow[], values: string[]) =>
  rows.length < 2 ? rows[0] : rows.find(row => row.attr_name === values.join('-'))
