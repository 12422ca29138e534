import type { ClosingCalls } from './closing'
import type { FeedbackCalls } from './feedback'
import type { InviteCalls } from './invites'
import type { NoticeCalls } from './notices'
import type { StoreCalls } from './store'

export interface HomeCalls extends ClosingCalls, FeedbackCalls, InviteCalls, NoticeCalls, StoreCalls {}
