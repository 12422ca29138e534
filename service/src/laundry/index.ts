import type { LaundryCalls } from '@velmora/contract/laundry/index'
import type { Area } from '../platform/http/calls'
import checkout, { reopenAfterRefund } from './checkout'
import orders from './orders'
import params from './params'
import racks from './racks'

export default {
  calls: { ...checkout, ...orders, ...params, ...racks },
  afterRefund: [reopenAfterRefund],
} satisfies Area<LaundryCalls>
