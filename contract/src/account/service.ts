// What the service says of itself.
import type { Call } from '../wire'

export interface ServiceCalls {
  '/agreement': Call<{ key: 'agreement' | 'privacy' }, { content: string }>
  /** The app that belongs to this service. */
  'GET /edition': Call<undefined, { version: string; version_code: number }>
  /** The service's clock, in Unix seconds. */
  'GET /datetime': Call<undefined, { timestamp: number }>
}
