// How a part of the demo shop reaches the service.
import type { Calls, Data, Sent } from '@velmora/contract'
import type { SignedIn } from '../platform/shop'

/** Calls the service as the demo shop's administrator. */
export type DemoCall = <Path extends keyof Calls>(path: Path, sent?: Sent<Path>) => Promise<Data<Path>>

/** Runs an area's own functions as that administrator, for rows so many that calls would take long. */
export type DemoInside = <T>(run: (shop: SignedIn) => Promise<T>) => Promise<T>
