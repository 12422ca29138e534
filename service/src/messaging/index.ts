import type { MessagingCalls } from '@velmora/contract/messaging/index'
import type { Area } from '../platform/http/calls'

export default {
  calls: {},
} satisfies Area<MessagingCalls>
