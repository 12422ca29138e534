import { ProductKind } from '@velmora/contract/codes'
import { code, maybe, oneOf } from '../platform/input'

export const kind = code(ProductKind)
/** Of a list: 0, like nothing, stands for both. */
export const kindOrBoth = maybe(oneOf(0, 1, 2))
