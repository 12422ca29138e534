import type { CommissionCalls } from './commission'
import type { JobCalls } from './jobs'
import type { EmployeeCalls } from './staff'

export interface StaffCalls extends CommissionCalls, JobCalls, EmployeeCalls {}
