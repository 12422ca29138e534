import type { Money } from '@velmora/contract/wire'
import { watch } from 'vue'
import { toast } from '@/platform/feedback'
import { takeOff } from './storeOffers'

interface Amounts {
  total: Money
  /** What the store's offer takes off, what the cashier does, and what is due then. */
  insufficient_money: Money
  insufficient_discount: string
  moneytoatl: Money
}

/** Keeps what is due up to date. A discount that is larger than the bill is `refused` as it is typed, which leaves `instead` of it. */
export function useTakeOff(info: Amounts, refused: string, instead = '') {
  watch(
    () => [info.total, info.insufficient_money, info.insufficient_discount],
    ([total, offered, typed], before) => {
      const { due, discount } = takeOff(total!, offered!, typed!)
      info.moneytoatl = due
      if (Number(typed) <= Number(discount)) return
      // A discount of before gives way to a new offer, or another amount.
      const mistyped = before?.[2] !== typed
      info.insufficient_discount = mistyped ? instead : discount
      if (mistyped) toast(refused)
    },
    { immediate: true, flush: 'post' },
  )
}
