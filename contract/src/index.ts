import type { AccountCalls } from './account'
import type { CategoryCalls, ProductCalls, LabelCalls, UnitCalls } from './items'
import type { MemberCalls } from './members'
import type { CommissionCalls, PaymentCalls, QuoteCalls } from './sales'
import type { JobCalls, StaffCalls } from './staff'

/** Every call that app and service know by type. */
export interface Calls
  extends AccountCalls,
    CategoryCalls,
    CommissionCalls,
    JobCalls,
    LabelCalls,
    MemberCalls,
    PaymentCalls,
    ProductCalls,
    QuoteCalls,
    StaffCalls,
    UnitCalls {}
