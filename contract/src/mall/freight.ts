// What the delivery of an order costs, and who brings it.
import type { Call, Id, Money, PageQuery, PagedList, WholeList } from '../wire'

/** Stands in the list of templates: brought for nothing, or fetched in the store. */
export const FreightId = { free: 0, fetched: -1 } as const

export interface FreightTemplate {
  id: Id
  name: string
  /** So many pieces for so much, then so much for each further step. */
  first_piece: number
  first_money: Money
  add_piece: number
  add_money: Money
  /** From so many pieces on it is free; 0: never. */
  free_num: number
}

export interface CourierCompany {
  id: Id
  name: string
  contact: string
  mobile: string
  remark: string
}

export interface FreightCalls {
  /** `total` counts the store's own templates. The two that every store has stand on the first page. */
  '/shop/freight': Call<PageQuery, { list: Omit<PagedList<FreightTemplate>, 'list'> & { data: FreightTemplate[] } }>
  '/shop/freight/info': Call<{ id: Id }, { info: FreightTemplate }>
  '/shop/freight/post': Call<Partial<FreightTemplate> & { name: string }>
  '/shop/freight/del': Call<{ id: Id }>
  '/store/logistics/all': Call<undefined, WholeList<CourierCompany>>
  '/store/logistics/info': Call<{ id: Id }, { info: CourierCompany }>
  '/store/logistics/post': Call<Partial<Omit<CourierCompany, 'id'>> & { id?: Id; name: string }>
  '/store/logistics/del': Call<{ id: Id }>
}
