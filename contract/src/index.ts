import type { AccountCalls } from './account'
import type { CategoryCalls, ItemCalls, LabelCalls, UnitCalls } from './items'
import type { MemberCalls } from './members'
import type { PaymentCalls } from './sales'
import type { JobCalls, StaffCalls } from './staff'

/** Every call that app and service know by type. */
export interface Calls
  extends AccountCalls, CategoryCalls, ItemCalls, JobCalls, LabelCalls, MemberCalls, PaymentCalls, StaffCalls, UnitCalls {}
