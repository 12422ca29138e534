import type { Call } from '../wire'

/** The short video that the store wants its customers to see. */
export interface VideoLinkCalls {
  '/bully/get': Call<undefined, { content: string }>
  '/bully/set': Call<{ content: string }>
}
