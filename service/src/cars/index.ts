import type { CarsCalls } from '@velmora/contract/cars/index'
import type { Area } from '../platform/http/calls'
import checkout, { reopenAfterRefund } from './checkout'
import issues from './issues'
import orders, { followPlate } from './orders'
import plans from './plans'
import { remindUpkeep } from './upkeep'

export default {
  calls: {
    ...checkout,
    ...issues,
    ...orders,
    ...plans,
  },
  jobs: [remindUpkeep],
  afterRefund: [reopenAfterRefund],
  afterPlateChange: [followPlate],
} satisfies Area<CarsCalls>
