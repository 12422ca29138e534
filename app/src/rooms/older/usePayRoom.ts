import type { RoomBillEntry } from '@velmora/contract/rooms/orders'
import type { Id } from '@velmora/contract/wire'
import { reactive } from 'vue'
import { toast } from '@/platform/feedback'
import { open } from '@/platform/stack'

/** Rooms are paid one by one: where a bill has several, the cashier says which. Goes with `RoomChoice`. */
export function usePayRoom() {
  const checkOut = (consume_id: Id) => open('/pages/tabbar/home/Roomandtableconsumption/commodityCheckout', { consume_id })
  const paying = reactive({
    rooms: [] as { text: string; value: string }[],
    choosing: false,
    checkOut,
    pay(rooms: RoomBillEntry[]) {
      const running = rooms.filter(({ room }) => room.room_consume)
      if (!running.length) return toast('该房台未开台，或已结账')
      if (running.length === 1) return checkOut(running[0]!.room.id)
      paying.rooms = running.map(({ room, total }) => ({ text: `${room.name} ￥${total}`, value: String(room.id) }))
      paying.choosing = true
    },
  })
  return paying
}

export type PayRoom = ReturnType<typeof usePayRoom>
