import type { StockCalls } from '@velmora/contract/stock/index'
import type { Area } from '../platform/http/calls'
import counts from './counts'
import movements from './movements'
import purchases from './purchases'
import statistics from './statistics'
import suppliers from './suppliers'
import transfers, { underWay } from './transfers'
import warnings from './warnings'

export default {
  calls: {
    ...counts,
    ...movements,
    ...purchases,
    ...statistics,
    ...suppliers,
    ...transfers,
    ...warnings,
  },
  keptOnClearing: [underWay],
} satisfies Area<StockCalls>
