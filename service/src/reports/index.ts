import type { ReportsCalls } from '@velmora/contract/reports/index'
import type { Area } from '../platform/http/calls'
import imported from './imported'
import statistics from './statistics'

export default {
  calls: {
    ...imported,
    ...statistics,
  },
} satisfies Area<ReportsCalls>
