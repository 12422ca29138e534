import type { AccountCalls } from './account'
import type { ItemCalls } from './items'
import type { MemberCalls } from './members'
import type { PaymentCalls } from './sales'

/** Every call that app and service know by type. */
export interface Calls extends AccountCalls, ItemCalls, MemberCalls, PaymentCalls {}
