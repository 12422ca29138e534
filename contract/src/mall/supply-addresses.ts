import type { Call, Flag, Id } from '../wire'

/** Where a store has delivered what it buys in the supply mall. */
export interface StoreAddress {
  id: Id
  name: string
  mobile: string
  province: string
  city: string
  area: string
  address: string
  is_default: Flag
}

export interface SupplyAddressCalls {
  '/storeAddress/list': Call<Record<string, never>, { data: StoreAddress[] }>
  '/storeAddress/info': Call<{ id: Id }, StoreAddress>
  '/storeAddress/post': Call<Omit<StoreAddress, 'id'> & { id?: Id }>
  '/storeAddress/del': Call<{ id: Id }>
}
