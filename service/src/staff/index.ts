import type { StaffCalls } from '@velmora/contract/staff/index'
import type { Area } from '../platform/http/calls'
import { clockIn, clockOut, scanStaffCode } from './attendance/clock'
import { keepDays } from './attendance/days'
import attendance from './attendance/month'
import jobs from './jobs'
import earned from './pay/earned'
import payroll from './pay/payroll'
import prizes from './pay/prizes'
import rotation, { rotateShifts } from './rotation'
import jobRules from './rules/job-rules'
import ladder from './rules/ladder'
import switches from './rules/switches'
import targets from './rules/targets'
import staff from './staff'

export default {
  calls: {
    ...attendance,
    ...earned,
    ...jobRules,
    ...jobs,
    ...ladder,
    ...payroll,
    ...prizes,
    ...rotation,
    ...staff,
    ...switches,
    ...targets,
  },
  // Before the day gets its rows, which hold the shifts.
  jobs: [rotateShifts, keepDays],
  acts: [scanStaffCode, clockIn, clockOut],
} satisfies Area<StaffCalls>
