import { PaymentMethodId } from '@velmora/contract/codes'
import { asMoney, Decimal } from '@velmora/contract/money'
import type { PaymentLine } from '@velmora/contract/sales/payment'
import type { Money } from '@velmora/contract/wire'
import { computed, ref, watch } from 'vue'
import { toast } from '@/platform/feedback'

/** What of a bill stays owing: all that is due, or a part that the cashier types. `tooMuch` is said of more than the bill. */
export function useDebt(due: () => Money, tooMuch: string) {
  const arrears = ref(false)
  const owed = ref('')
  /** In place of an amount that stays owing, the member's balance takes all of it. */
  const overdrawn = ref(false)

  const debt = computed(() => (arrears.value ? asMoney(overdrawn.value ? due() : Number(owed.value) || 0) : '0.00'))
  /** What is to be collected now. */
  const rest = computed(() => asMoney(new Decimal(due()).minus(debt.value)))

  /** All that is due stays owing, whatever is taken off it later; a part that was typed stays as it is. */
  let owesWhole = false
  const oweWhole = () => void (owed.value = asMoney(due()))
  watch(arrears, on => on && oweWhole())
  watch(due, () => arrears.value && owesWhole && oweWhole())
  // Once the field shows what was typed, so that it takes the correction.
  watch(
    owed,
    text => {
      owesWhole = Number(text) === Number(due())
      if (Number(text) <= Number(due())) return
      owed.value = '0'
      toast(tooMuch)
    },
    { flush: 'post' },
  )

  const withDebt = (lines: PaymentLine[]) =>
    [...lines, { id: PaymentMethodId.arrears, money: debt.value } as const].filter(({ money }) => Number(money) > 0)

  return { arrears, owed, overdrawn, rest, withDebt }
}
