import { asMoney, sum } from '@velmora/contract/money'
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
  /** A member's own come off by themselves, those of others once they are ticked. */
  const ticked = ref<Id[]>([])
  const taken = computed(() => (member() ? list.value : list.value.filter(({ id }) => ticked.value.includes(id))))
  const paid = computed(() => asMoney(sum(taken.value.map(({ money }) => money))))

  async function load() {
    const { code, data } = await price(() => ScanPayApi.paymentDeposits({ users_id: member() || undefined }))
    if (code >= 0) list.value = data.list
  }
  /** For another customer. */
  function begin() {
    list.value = []
    ticked.value = []
    unfolded.value = false
    void load()
  }
  watch(member, begin, { immediate: true })

  return reactive({
    list,
    ticked,
    paid,
    own: computed(() => !!member()),
    folded: computed(() => list.value.length > 1 && !unfolded.value),
    unfold: () => void (unfolded.value = true),
    load,
    begin,
    prepare,
    /** What is left of the bill. */
    left: computed(() => takeOff(bill(), paid.value, '').due),
    /** What the bill does not need goes to the member's balance. */
    exceed: computed(() => Number(paid.value) > Number(bill())),
    sent: () => ({ deposits: jsonText(taken.value.map(({ id }) => id)) }),
  })
}

export type Deposits = ReturnType<typeof useDeposits>
