import type { MallCalls } from '@velmora/contract/mall/index'
import type { Area } from '../platform/http/calls'
import orders from './orders'
import supply from './supply'

export default {
  calls: {
    ...orders,
    ...supply,
  },
} satisfies Area<MallCalls>
