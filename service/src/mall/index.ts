import type { MallCalls } from '@velmora/contract/mall/index'
import type { Area } from '../platform/http/calls'
import orders from './orders'
import supplier from './supplier'

export default {
  calls: {
    ...orders,
    ...supplier,
  },
} satisfies Area<MallCalls>
