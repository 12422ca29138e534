import type { MassSmsCalls } from './batches'
import type { CareCalls } from './care'
import type { SmsCreditCalls } from './credit'
import type { NoticeCalls } from './notices'
import type { SmsSignatureCalls } from './signatures'
import type { SmsTemplateCalls } from './templates'

export interface MessagingCalls extends CareCalls, MassSmsCalls, NoticeCalls, SmsCreditCalls, SmsSignatureCalls, SmsTemplateCalls {}
