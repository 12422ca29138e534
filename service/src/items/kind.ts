import { ProductKind } from '@velmora/contract/codes'
import { code } from '../platform/input'

export const kind = code(ProductKind)
