import type { CategoryCalls } from './categories'
import type { LabelCalls } from './labels'
import type { ProductCalls } from './products'
import type { UnitCalls } from './units'

export interface ItemsCalls extends CategoryCalls, LabelCalls, ProductCalls, UnitCalls {}
