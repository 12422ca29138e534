import type { Call, Id } from '../wire'

export interface RefundCalls {
  '/log/refund': Call<{ id: Id }>
}
