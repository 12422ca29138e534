import type { AccountCalls } from './account'
import type { BookingsCalls } from './bookings'
import type { CardsCalls } from './cards'
import type { CarsCalls } from './cars'
import type { FinanceCalls } from './finance'
import type { HomeCalls } from './home'
import type { ItemsCalls } from './items'
import type { LaundryCalls } from './laundry'
import type { MallCalls } from './mall'
import type { MarketingCalls } from './marketing'
import type { MembersCalls } from './members'
import type { MessagingCalls } from './messaging'
import type { PrintingCalls } from './printing'
import type { ReportsCalls } from './reports'
import type { RoomsCalls } from './rooms'
import type { SalesCalls } from './sales'
import type { SettingsCalls } from './settings'
import type { StaffCalls } from './staff'
import type { StockCalls } from './stock'

/** The calls of each area. */
export interface Areas {
  account: AccountCalls
  bookings: BookingsCalls
  cards: CardsCalls
  cars: CarsCalls
  finance: FinanceCalls
  home: HomeCalls
  items: ItemsCalls
  laundry: LaundryCalls
  mall: MallCalls
  marketing: MarketingCalls
  members: MembersCalls
  messaging: MessagingCalls
  printing: PrintingCalls
  reports: ReportsCalls
  rooms: RoomsCalls
  sales: SalesCalls
  settings: SettingsCalls
  staff: StaffCalls
  stock: StockCalls
}

type All<Area> = (Area extends unknown ? (calls: Area) => void : never) extends (calls: infer Calls) => void ? Calls : never

/** Every call that app and service know by type. */
export type Calls = All<Areas[keyof Areas]>

/** What a call is sent; phones send numbers as text at times. */
export type Sent<Path extends keyof Calls> = Calls[Path] extends { sent: infer S } ? { [Field in keyof S]?: unknown } : never
export type Data<Path extends keyof Calls> = Calls[Path]['data']
