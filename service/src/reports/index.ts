import type { ReportsCalls } from '@velmora/contract/reports/index'
import type { Area } from '../platform/http/calls'
import imported from './imported'
import itemSales from './item-sales'
import profit from './profit'
import statistics from './statistics'
import unspent from './unspent'

export default {
  calls: {
    ...imported,
    ...itemSales,
    ...profit,
    ...statistics,
    ...unspent,
  },
} satisfies Area<ReportsCalls>
