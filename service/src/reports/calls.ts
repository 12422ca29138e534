import type { ReportCalls } from '@velmora/contract/reports'
import { z } from 'zod'
import { calls } from '../platform/calls'
import { reportNames, statistics } from './statistics'

export default calls<ReportCalls>({
  '/tongji': { input: z.object({ type: z.enum(reportNames) }), run: statistics },
})
