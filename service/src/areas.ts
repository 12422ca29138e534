import account from './account/calls'
import { expirePoints } from './members/expiry'
import type { Handlers } from './platform/calls'
import type { Job } from './platform/schedule'
import { tidy } from './platform/tidy'
import { returnCharges } from './sales/charge'
import payment from './sales/payment'

/** Every area's calls. */
export const handlers: Handlers = { ...account, ...payment }

/** Whatever areas do by the clock. */
export const jobs: Job[] = [tidy, returnCharges, expirePoints]
