import type { AttendanceCalls } from './attendance'
import type { JobCalls } from './jobs'
import type { CommissionRecordCalls, PayrollCalls, PrizeCalls } from './pay'
import type { RotationCalls } from './rotation'
import type { LadderCalls, RuleCalls } from './rules'
import type { EmployeeCalls } from './staff'

export interface StaffCalls
  extends
    AttendanceCalls,
    CommissionRecordCalls,
    EmployeeCalls,
    JobCalls,
    LadderCalls,
    PayrollCalls,
    PrizeCalls,
    RotationCalls,
    RuleCalls {}
