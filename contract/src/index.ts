import type { AccountCalls } from './account'

/** Every call that app and service know by type. */
export interface Calls extends AccountCalls {}
