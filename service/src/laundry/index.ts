import type { LaundryCalls } from '@velmora/contract/laundry/index'
import type { Area } from '../platform/http/calls'

export default {
  calls: {},
} satisfies Area<LaundryCalls>
