// The areas of the service, listed once.
import type { Areas } from '@velmora/contract'
import account from './account'
import bookings from './bookings'
import cards from './cards'
import cars from './cars'
import finance from './finance'
import home from './home'
import items from './items'
import laundry from './laundry'
import mall from './mall'
import marketing from './marketing'
import members from './members'
import messaging from './messaging'
import { backUp } from './platform/backup/daily'
import type { AnyHandler, Area } from './platform/http/calls'
import { removeUploads } from './platform/http/uploads'
import type { Act } from './platform/outside/acts'
import { followPayments } from './platform/outside/in-app'
import { returnPayments } from './platform/outside/payments'
import { followReviews } from './platform/outside/reviews'
import type { Job } from './platform/schedule'
import type { AreaHooks } from './platform/shop'
import { tidy } from './platform/tidy'
import printing from './printing'
import reports from './reports'
import rooms from './rooms'
import sales from './sales'
import settings from './settings'
import staff from './staff'
import stock from './stock'

const areas: { [Name in keyof Areas]: Area<Areas[Name]> } = {
  account,
  bookings,
  cards,
  cars,
  finance,
  home,
  items,
  laundry,
  mall,
  marketing,
  members,
  messaging,
  printing,
  reports,
  rooms,
  sales,
  settings,
  staff,
  stock,
}
const all: Area<unknown>[] = Object.values(areas)

/** Every area's calls. */
export const handlers: Record<string, AnyHandler> = Object.assign({}, ...all.map(({ calls }) => calls))

/** Whatever areas do by the clock. */
export const jobs: Job[] = [
  tidy,
  backUp,
  removeUploads,
  followPayments,
  returnPayments,
  followReviews,
  ...all.flatMap(({ jobs = [] }) => jobs),
]

/** Routes beside the calls: files that come and go. */
export const routes = all.flatMap(({ routes = [] }) => routes)

/** What people outside do there, for testers. */
export const acts: Act[] = all.flatMap(({ acts = [] }) => acts)

/** What areas do, or keep, when others sell, refund or empty a store. */
export const hooks: AreaHooks = {
  afterSale: all.flatMap(({ afterSale = [] }) => afterSale),
  beforeRefund: all.flatMap(({ beforeRefund = [] }) => beforeRefund),
  afterRefund: all.flatMap(({ afterRefund = [] }) => afterRefund),
  afterReferral: all.flatMap(({ afterReferral = [] }) => afterReferral),
  afterPlateChange: all.flatMap(({ afterPlateChange = [] }) => afterPlateChange),
  afterUnheard: all.flatMap(({ afterUnheard = [] }) => afterUnheard),
  afterPurchase: all.flatMap(({ afterPurchase = [] }) => afterPurchase),
  heldOrders: all.flatMap(({ heldOrders = [] }) => heldOrders),
  keptOnClearing: all.flatMap(({ keptOnClearing = [] }) => keptOnClearing),
  memberOwned: all.flatMap(({ memberOwned = [] }) => memberOwned),
}
