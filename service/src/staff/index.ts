import type { StaffCalls } from '@velmora/contract/staff/index'
import type { Area } from '../platform/http/calls'
import jobs from './jobs'
import preview from './preview'
import rotation, { rotateShifts } from './rotation'
import staff from './staff'

export default {
  calls: {
    ...jobs,
    ...preview,
    ...rotation,
    ...staff,
  },
  jobs: [rotateShifts],
} satisfies Area<StaffCalls>
