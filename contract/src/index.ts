import type { AccountCalls } from './account'
import type { CheckoutCalls } from './checkout'
import type { ExpenseCalls, ExpenseItemCalls } from './finance'
import type { HomeCalls } from './home'
import type { CategoryCalls, LabelCalls, ProductCalls, UnitCalls } from './items'
import type { MallCalls } from './mall'
import type { HoldingCalls, MemberCalls } from './members'
import type { RecordCalls } from './records'
import type { ReportCalls } from './reports'
import type { CommissionCalls, PaymentCalls, QuoteCalls } from './sales'
import type { SettingsCalls } from './settings'
import type { JobCalls, StaffCalls } from './staff'
import type { StashCalls } from './stash'

/** Every call that app and service know by type. */
export interface Calls
  extends
    AccountCalls,
    CategoryCalls,
    CheckoutCalls,
    CommissionCalls,
    ExpenseCalls,
    ExpenseItemCalls,
    HomeCalls,
    HoldingCalls,
    JobCalls,
    LabelCalls,
    MallCalls,
    MemberCalls,
    PaymentCalls,
    ProductCalls,
    QuoteCalls,
    RecordCalls,
    ReportCalls,
    SettingsCalls,
    StaffCalls,
    StashCalls,
    UnitCalls {}
