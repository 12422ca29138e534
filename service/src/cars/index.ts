import type { CarsCalls } from '@velmora/contract/cars/index'
import type { Area } from '../platform/http/calls'

export default {
  calls: {},
} satisfies Area<CarsCalls>
