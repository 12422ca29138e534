import type { AccountCalls } from './account'
import type { BookingsCalls } from './bookings'
import type { CardsCalls } from './cards'
import type { FinanceCalls } from './finance'
import type { HomeCalls } from './home'
import type { ItemsCalls } from './items'
import type { MallCalls } from './mall'
import type { MarketingCalls } from './marketing'
import type { MembersCalls } from './members'
import type { PrintingCalls } from './printing'
import type { ReportsCalls } from './reports'
import type { SalesCalls } from './sales'
import type { SettingsCalls } from './settings'
import type { StaffCalls } from './staff'

/** Every call that app and service know by type: each area's. */
export interface Calls
  extends
    AccountCalls,
    BookingsCalls,
    CardsCalls,
    FinanceCalls,
    HomeCalls,
    ItemsCalls,
    MallCalls,
    MarketingCalls,
    MembersCalls,
    PrintingCalls,
    ReportsCalls,
    SalesCalls,
    SettingsCalls,
    StaffCalls {}
