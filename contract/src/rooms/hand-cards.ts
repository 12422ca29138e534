// A hand card is a numbered token that a guest carries. While it is open it has an order, on which its time is a line
// (`timeLine`) whose price is the charge so far. It may go with a room: then the room's checkout settles it too.
import type { Call, Flag, Id, JsonText, PageQuery, PagedList } from '../wire'
import type { OrderClock, OrderLine, PostedLine, Serving } from './orders'
import type { Timing } from './places'

export interface HandCardOrder extends OrderClock {
  id: Id
  revision: number
  created_at: string
  /** 1 while it is paused, since `pause_time`. */
  timer_status: Flag
  pause_time: number
  product: OrderLine[]
}

export interface HandCard extends Timing {
  id: Id
  number: string
  /** When it was opened. */
  updated_at: string
  /** 0 while it is free. */
  current_order_id: Id
  order: HandCardOrder | null
  /** Set where it may be opened although it has an order: never so far. */
  operate?: Flag
}

/** Without staff, a line keeps those of a line like it. */
export type HandCardLine = Omit<PostedLine, 'staff'> & { staffs?: Serving[] }

export interface HandCardQuery extends PageQuery {
  /** What to bring along; everything comes. */
  withs?: string
  /** Ids joined by ",". */
  hand_card_id?: string
  search?: string
}

export interface HandCardCalls {
  '/room/handcard/list': Call<HandCardQuery, PagedList<HandCard>>
  '/room/handcard/order': Call<
    {
      hand_card_id: Id
      operate: 'open' | 'close' | 'order' | 'pause' | 'continue'
      /** Refused once the card has another order. */
      order_id?: Id | ''
      revision?: number
      /** All lines, for "order". */
      products?: JsonText<HandCardLine[]>
    },
    HandCard
  >
  /** Adds a card when `id` is empty. */
  '/room/handcard/form': Call<Partial<Omit<HandCard, 'id' | 'order'>> & { id?: Id | '' }>
  '/room/handcard/detail': Call<{ id: Id }, { info: HandCard }>
  '/room/handcard/delete': Call<{ id: Id }>
}
