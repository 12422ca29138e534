import type { MessagingCalls } from '@velmora/contract/messaging/index'
import { isNull } from 'drizzle-orm'
import type { Area } from '../platform/http/calls'
import batches from './batches'
import care, { greetBirthdays, notifyPurchase, visitAgain } from './care'
import credit from './credit'
import notices from './notices'
import { sendMessages } from './outgoing'
import { outgoing, sms_credit, sms_log, sms_order, sms_signature } from './schema'
import signatures from './signatures'
import templates from './templates'

export default {
  calls: {
    ...batches,
    ...care,
    ...credit,
    ...notices,
    ...signatures,
    ...templates,
  },
  // Greetings and visits go out with what else waits.
  jobs: [greetBirthdays, visitAgain, sendMessages],
  afterSale: [notifyPurchase],
  keptOnClearing: [sms_credit, sms_log, sms_order, sms_signature, { from: outgoing, where: isNull(outgoing.done_at) }],
} satisfies Area<MessagingCalls>
