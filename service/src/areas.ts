import account from './account/calls'
import type { Handlers } from './platform/calls'
import type { Job } from './platform/schedule'
import { tidy } from './platform/tidy'

/** Every area's calls. */
export const handlers: Handlers = { ...account }

/** Whatever areas do by the clock. */
export const jobs: Job[] = [tidy]
