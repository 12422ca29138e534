import { asMoney, Decimal, sum } from '@velmora/contract/money'
import type { OpenDeposit } from '@velmora/contract/sales/payment'
import { jsonText, type Id, type Money } from '@velmora/contract/wire'
import { computed, reactive, ref, watch } from 'vue'
import { ScanPayApi } from '@/api/catalogue'
import { takeOff } from '@/sales/offers/storeOffers'
import { usePricing } from './usePricing'

/** What customers who have come had paid for their bookings, and what of it comes off a bill of so much. Goes with `DepositRows` and `useCollect`. */
export function useDeposits(bill: () => Money, member: () => Id | '' | undefined = () => undefined) {
  const { price, prepare } = usePricing()
  const list = ref<OpenDeposit[]>([])
  /** Hardly anybody who pays is one of those others: they share a row until one of them does. */
  const unfolded = ref(false)
  /** What the cashier has ticked, or not. */
  const ticked = ref<Record<Id, boolean>>({})
  /** A member's own come off by themselves, those of others do not; nor does one that is larger than what he has now, since its rest would be lost. */
  const taken = computed(() => {
    let rest = new Decimal(bill())
    return list.value.filter(({ id, money }) => {
      const takes = ticked.value[id] ?? (!!member() && rest.gte(money))
      if (takes) rest = rest.minus(money)
      return takes
    })
  })

  async function load() {
    const { code, data } = await price(() => ScanPayApi.paymentDeposits({ users_id: member() || undefined }))
    if (code >= 0) list.value = data.list
  }
  /** For another customer. */
  function begin() {
    list.value = []
    ticked.value = {}
    unfolded.value = false
    void load()
  }
  watch(member, begin, { immediate: true })

  return reactive({
    list,
    folded: computed(() => !member() && list.value.length > 1 && !unfolded.value),
    unfold: () => void (unfolded.value = true),
    taken,
    load,
    begin,
    prepare,
    tick: (id: Id, takes: boolean) => void (ticked.value[id] = takes),
    /** What is left of the bill. */
    left: computed(() => takeOff(bill(), asMoney(sum(taken.value.map(({ money }) => money))), '').due),
    sent: () => (taken.value.length ? { deposits: jsonText(taken.value.map(({ id }) => id)) } : {}),
  })
}

export type Deposits = ReturnType<typeof useDeposits>
