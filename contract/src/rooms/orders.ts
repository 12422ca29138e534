// A room's bill (`consume`) belongs to a member or to nobody and has an order for each of its rooms (`room_consume`).
// An order has lines, each with the staff who serve it, or technicians with the lines that each serves.
// Every change of its lines or hand cards raises its `revision`: who edits an older one is refused, with the reason "edited".
import type { ProductKind } from '../codes'
import type { MemberRecord } from '../members/profile'
import type { Call, Flag, Id, JsonText, Money, PageQuery, PagedList } from '../wire'
import type { HandCard } from './hand-cards'
import type { RoomTable } from './places'

/** A line that one of the member's box sets will pay. */
export const boxSetLine = -2
/** The line of a hand card's time, and the built-in item that it sells: it comes and stays by itself. */
export const timeLine = 60

/** Who serves, and whether the customer asked for him ("点钟") or it was his turn ("排钟"). */
export interface Serving {
  staff_id: Id
  is_zd: Flag
}

export interface ServingStaff extends Serving {
  staff_name: string
  avatar: string
  staff: { id: Id; name: string; avatar: string }
}

export interface OrderLine {
  /** Its place in the order, from 1. */
  id: number
  product_id: Id
  product: { id: Id; uuid: string; type: ProductKind; name: string; attr_name: string; image: string; price: Money }
  number: number
  /** Of one unit, add-ons included. */
  total: Money
  addons: { id: Id; name: string; price: Money }[]
  addon_price: Money
  staffs: ServingStaff[]
  /** The guest paid it when he ordered. */
  paid: Flag
}

export interface ArtificerEntry extends ServingStaff {
  mobile: string
  products: OrderLine[]
}

/** Unix seconds, 0 for none. */
export interface OrderClock {
  /** The opening, or the last restart. */
  start_time: number
  /** When the time of the items ends. Phones take the pauses off `finished_time` once more. */
  end_time: number
  finished_time: number
  /** Since when it is paused. */
  suspend_time: number
  /** Earlier pauses, in minutes and in seconds. */
  suspend_minute: number
  pause_duration: number
  notify_time: number
}

export interface RoomOrder extends OrderClock {
  id: Id
  room_id: Id
  consume_id: Id
  revision: number
  start_time_str: string
  /** What is to be paid by list, the time included, and what that costs. */
  total: Money
  charge: Money
  products: OrderLine[]
  artificers: ArtificerEntry[]
  /** As it could be posted again. */
  post_data: RoomOrderRoom
}

/** `addons` and `staff` left out stay as they are. */
export interface PostedLine {
  product_id: Id
  number: number
  addons?: { id: Id }[]
  staff?: Serving[]
  /** Paid lines stay, whether they are sent or not. */
  paid?: Flag
}

/** What is put on a room, or with `edit` 1 what becomes of its order. Lines and technicians that are left out stay. */
export interface RoomOrderRoom {
  room_id: Id
  edit?: Flag
  /** The order that is edited. */
  id?: Id
  revision?: number
  products?: PostedLine[]
  artificers?: (Serving & { products: PostedLine[] })[]
}

export interface RoomBill {
  id: Id
  users_id: Id | ''
  remark: string
  user: MemberRecord | null
}

/** One room of a bill. */
export interface RoomBillEntry {
  /** `room_consume` is 0 once its order has ended. */
  room: { id: Id; name: string; room_consume: Id }
  products: OrderLine[]
  total: Money
}

export interface RoomBillRow {
  id: Id
  rooms: RoomBillEntry[]
  total: Money
  order_no: string
  created_at: string
}

/** A room with the order that the phone shows. Once another runs there, nothing is done: that is another guest's. */
export interface ShownRoom {
  room_id: Id
  order_id?: Id
}

export interface OrderCalls {
  /** Opens rooms, on the bill `id` if there is one, or edits their orders. What is left out stays, and so does the member while `users_id` is empty; 0 takes him off. */
  '/room/consume/post': Call<
    {
      rooms: JsonText<RoomOrderRoom[]>
      id?: Id | ''
      users_id?: Id | ''
      remark?: string
      /** The hand cards of the first of these rooms, joined by ",". */
      hand_card_id?: string
      /** Their own orders, as the phone shows them. */
      hand_card_orders?: string
    },
    { id: Id }
  >
  /** By the room. `order_id`: the guest who was shown there; refused once he has moved. */
  '/room/consume/info/room': Call<
    { id: Id; order_id?: Id },
    { room: RoomTable; room_consume: RoomOrder; consume: RoomBill; hand_card: HandCard[] }
  >
  '/room/consume/info': Call<{ id: Id }, { info: { rooms: RoomBillEntry[]; total: Money } }>
  /** `status` 0: those of open rooms. */
  '/room/consume': Call<PageQuery & { status?: Flag }, PagedList<RoomBillRow>>
  '/room/consume/add/order': Call<ShownRoom & { products: JsonText<PostedLine[]> }>
  /** Moves an order to a free room. */
  '/room/consume/turntable': Call<ShownRoom & { new_room_id: Id }>
  /** Stops the clock or lets it go on; `pause` says which, so that two phones do not undo each other. */
  '/room/consume/suspend': Call<ShownRoom & { pause?: Flag }>
  '/room/consume/resetTime': Call<{ id: Id; order_id?: Id }>
  /** Closes a room without a record. */
  '/room/consume/shutdown': Call<ShownRoom>
}
