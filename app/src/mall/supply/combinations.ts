// The combinations of specifications in which goods of the supply mall are sold.
import type { SupplyGoods, SupplySku } from '@velmora/contract/mall/supply'

/** The values of a combination, or of a specification. */
export const valuesOf = (joined: string) => joined.split(',').filter(Boolean)

/** What is chosen at first: of several specifications the last combination at the goods' own price. */
export const firstChoice = ({ sku, price, is_multi_props }: SupplyGoods): SupplySku | undefined =>
  (is_multi_props && sku.filter(one => one.price === price).at(-1)) || sku[0]

/** The combination of these values, if it is made. */
export const findCombination = ({ sku }: SupplyGoods, values: string[]) => sku.find(({ name }) => valuesOf(name).join() === values.join())
