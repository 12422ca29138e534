import type { CommissionCalls } from './commission'
import type { JobCalls } from './jobs'
import type { RotationCalls } from './rotation'
import type { EmployeeCalls } from './staff'

export interface StaffCalls extends CommissionCalls, JobCalls, EmployeeCalls, RotationCalls {}
