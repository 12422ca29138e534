import type { Call, Flag } from '../wire'

/** The early and the late shift of a store change places every so many days. */
export interface ShiftRotation {
  /** From which day on they are counted, empty while it was never set. */
  start_time: string
  cycle: number
  status: Flag
}

export interface RotationCalls {
  '/staff/getWorkDateRotation': Call<undefined, ShiftRotation>
  '/staff/setWorkDateRotation': Call<ShiftRotation>
}
