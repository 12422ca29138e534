import type { ArtificerEntry } from '@velmora/contract/rooms/orders'
import type { StaffRow } from '@velmora/contract/staff/staff'
import type { Flag } from '@velmora/contract/wire'

/** An employee on an order, with the items that he served `before`. */
export const technician = ({ id, name, avatar, mobile }: StaffRow, is_zd: Flag, before: ArtificerEntry[]): ArtificerEntry => ({
  staff_id: id,
  is_zd,
  staff_name: name,
  avatar,
  mobile,
  staff: { id, name, avatar },
  products: before.find(one => (one.staff_id ?? one.staff.id) === id)?.products ?? [],
})
