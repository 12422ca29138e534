// Rooms and tables are one kind of thing, grouped in areas. Each is free or has one running order.
import type { Call, Flag, Id, PageQuery, PagedList } from '../wire'
import type { RoomOrder } from './orders'
import type { BillingRule } from './rules'

/** How the clock of a room or a hand card runs. */
export interface Timing {
  /** Its time is limited. */
  duration: Flag
  /** 1 counts down, 0 up. */
  duration_type: Flag
  /** When to remind: so long before the end of a countdown, or after so long. */
  hour: number
  minute: number
  price_config_id: Id | null
  price_config: BillingRule | null
}

export interface RoomTable extends Timing {
  id: Id
  name: string
  /** 0 and empty for none. */
  area_id: Id
  area_name: string
  sort: number
  /** 1 in service, 2 not. */
  status: 1 | 2
  /** The running order, 0 while it is free. */
  room_consume: Id
  room_consume_data: RoomOrder | null
}

export interface AreaRecord {
  id: Id
  name: string
  /** Smaller ones come first. */
  sort: number
}

/** `id` 0: the rooms that belong to none. */
export interface RoomArea extends AreaRecord {
  room: RoomTable[]
}

type Form<Record extends { id: Id }> = Call<Partial<Omit<Record, 'id'>> & { id?: Id | '' }>

export interface PlaceCalls {
  '/room/platform/all': Call<{ status?: 1 | 2 }, { all: RoomArea[] }>
  /** With the picture of the code by which guests order. */
  '/room/platform/info': Call<{ id: Id }, { info: RoomTable & { qrcode: string } }>
  '/room/platform/post': Form<RoomTable>
  '/room/platform/del': Call<{ id: Id }>
  '/room/platform/area': Call<PageQuery, PagedList<AreaRecord>>
  '/room/platform/area/info': Call<{ id: Id }, { info: AreaRecord }>
  '/room/platform/area/post': Form<AreaRecord>
  '/room/platform/area/del': Call<{ id: Id }>
}
