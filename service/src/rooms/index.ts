import type { RoomsCalls } from '@velmora/contract/rooms/index'
import type { Area } from '../platform/http/calls'

export default {
  calls: {},
} satisfies Area<RoomsCalls>
