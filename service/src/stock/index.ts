import type { StockCalls } from '@velmora/contract/stock/index'
import type { Area } from '../platform/http/calls'

export default {
  calls: {},
} satisfies Area<StockCalls>
