// The areas of the service, listed once.
import type { Calls } from '@velmora/contract'
import account from './account'
import bookings from './bookings'
import cards from './cards'
import finance from './finance'
import home from './home'
import items from './items'
import mall from './mall'
import marketing from './marketing'
import members from './members'
import type { AnyHandler } from './platform/http/calls'
import { removeUploads } from './platform/http/uploads'
import type { Act } from './platform/outside/acts'
import { followPayments } from './platform/outside/in-app'
import { followReviews } from './platform/outside/reviews'
import type { Job } from './platform/schedule'
import { tidy } from './platform/tidy'
import printing from './printing'
import reports from './reports'
import sales from './sales'
import settings from './settings'
import staff from './staff'

const areas = [account, bookings, cards, finance, home, items, mall, marketing, members, printing, reports, sales, settings, staff]

type Answered<Area> = Area extends { calls: infer Calls } ? keyof Calls : never
/** Does not compile while an area is missing above. */
type Complete<Handlers> = [Exclude<keyof Calls, Answered<(typeof areas)[number]>>] extends [never] ? Handlers : never

/** Every area's calls. */
export const handlers: Complete<Record<string, AnyHandler>> = Object.assign({}, ...areas.map(({ calls }) => calls))

/** Whatever areas do by the clock. */
export const jobs: Job[] = [tidy, removeUploads, followPayments, followReviews, ...areas.flatMap(area => ('jobs' in area ? area.jobs : []))]

/** What comes and goes there beside calls. */
export const routes = areas.flatMap(area => ('routes' in area ? area.routes : []))

/** What people outside do there, for testers. */
export const acts: Act[] = areas.flatMap(area => ('acts' in area ? area.acts : []))
