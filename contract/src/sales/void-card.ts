import type { Call, Id } from '../wire'

export interface VoidCardCalls {
  '/users/card/del': Call<{ id: Id }>
}
