import type { ReportsCalls } from '@velmora/contract/reports/index'
import type { Area } from '../platform/http/calls'
import statistics from './statistics'

export default {
  calls: {
    ...statistics,
  },
} satisfies Area<ReportsCalls>
