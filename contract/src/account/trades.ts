import type { Call } from '../wire'

export interface Trade {
  id: number
  name: string
}

export interface TradeCalls {
  /** The trades in two groups: service stores and retail stores. */
  '/industry': Call<undefined, { all: { data: Trade[] }[] }>
  '/industry/update': Call<{ id: number }>
}
