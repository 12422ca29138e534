import { day, second } from '@velmora/contract/time'
import { now } from '@/platform/time'

/** For how long a member has bought nothing. `dissipate` is when he last did, in seconds. */
export const asleepFor = (dissipate: number) =>
  dissipate ? `${Math.max(0, Math.floor((now() - dissipate * second) / day))}天未消费` : '从未消费'
