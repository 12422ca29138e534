import type { Call, Earlier, Id } from '../wire'

export interface GiveBackCalls {
  /**
   * Ends an opened form of which nobody knows what it has booked: either nothing is booked under its key any more, and what the customer
   * paid by scan goes back, or the answer says what had been.
   */
  '/form/giveBack': Call<{ key: string; charge_id?: Id }, { earlier?: Earlier }>
}
