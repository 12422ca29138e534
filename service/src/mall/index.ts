import type { MallCalls } from '@velmora/contract/mall/index'
import type { Area } from '../platform/http/calls'
import supplier from './supplier'

export default {
  calls: {
    ...supplier,
  },
} satisfies Area<MallCalls>
