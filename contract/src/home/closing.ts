import type { Call } from '../wire'

export interface ClosingCalls {
  /** Deletes the store's data; the sign-in stays. */
  '/store/empty': Call<{ password: string }>
  /** Deletes the account with its stores. */
  '/logoff': Call<{ password: string }>
}
