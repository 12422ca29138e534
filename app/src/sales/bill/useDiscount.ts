import type { Money } from '@velmora/contract/wire'
import { ref, watch } from 'vue'
import { toast } from '@/platform/feedback'
import { takeOff } from '@/sales/offers/storeOffers'

/** What the cashier takes off by hand, and what is due then. `left`: what there is to take it off. Whoever types more reads `tooMuch`, and `instead` stands in the field. `discount`: what stands there at first. */
export function useDiscount(left: () => Money, tooMuch: string, instead = '0', discount = ref('')) {
  const due = ref('0.00' as Money)

  watch([left, discount], ([left, typed]) => (due.value = takeOff(left, '0', typed).due), { immediate: true, flush: 'sync' })
  // Once the field shows what was typed, so that it takes the correction.
  watch(
    [left, discount],
    ([left, typed], [, before]) => {
      const { discount: taken } = takeOff(left, '0', typed)
      if (Number(typed) <= Number(taken)) return
      // What was typed is refused; a discount of before gives way to the new price.
      const mistyped = before !== typed
      discount.value = mistyped ? instead : taken
      if (mistyped) toast(tooMuch)
    },
    { flush: 'post' },
  )
  return { discount, due }
}
