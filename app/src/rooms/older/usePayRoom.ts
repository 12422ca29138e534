import type { RoomBillEntry } from '@velmora/contract/rooms/orders'
import { reactive } from 'vue'
import { toast } from '@/platform/feedback'
import { open } from '@/platform/stack'

/** Rooms are paid one by one: where a bill has several, the cashier says which. Goes with `RoomChoice`. */
export function usePayRoom() {
  let running: RoomBillEntry['room'][] = []
  function checkOut(place: number) {
    const { id: consume_id, room_consume: order_id } = running[place]!
    open('/pages/tabbar/home/Roomandtableconsumption/commodityCheckout', { consume_id, order_id })
  }
  const paying = reactive({
    rooms: [] as { text: string; value: string }[],
    choosing: false,
    checkOut,
    pay(rooms: RoomBillEntry[]) {
      const open = rooms.filter(({ room }) => room.room_consume)
      running = open.map(({ room }) => room)
      if (!open.length) return toast('该房台未开台，或已结账')
      if (open.length === 1) return checkOut(0)
      paying.rooms = open.map(({ room, total }, place) => ({ text: `${room.name} ￥${total}`, value: String(place) }))
      paying.choosing = true
    },
  })
  return paying
}

export type PayRoom = ReturnType<typeof usePayRoom>
