import type { ItemsCalls } from '@velmora/contract/items/index'
import type { Area } from '../platform/http/calls'
import categories from './categories'
import labels from './labels'
import products from './products'
import { learnCosts } from './save'
import units from './units'

export default {
  calls: {
    ...categories,
    ...labels,
    ...products,
    ...units,
  },
  afterPurchase: [learnCosts],
} satisfies Area<ItemsCalls>
