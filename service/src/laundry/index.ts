import type { LaundryCalls } from '@velmora/contract/laundry/index'
import type { Area } from '../platform/http/calls'
import orders, { unpay } from './orders'
import params from './params'
import racks from './racks'

export default {
  calls: { ...orders, ...params, ...racks },
  afterRefund: [unpay],
} satisfies Area<LaundryCalls>
