import { asMoney, sum } from '@velmora/contract/money'
import type { OpenDeposit } from '@velmora/contract/sales/payment'
import { jsonText, type Id, type Money } from '@velmora/contract/wire'
import { computed, reactive, ref, watch } from 'vue'
import { ScanPayApi } from '@/api/catalogue'
import { takeOff } from '@/sales/offers/storeOffers'
import { usePricing } from './usePricing'

/** What customers who have come had paid for their bookings, and what of it comes off this bill. Goes with `DepositRows` and `useCollect`. */
export function useDeposits(member: () => Id | '' | undefined = () => undefined) {
  const { price, prepare } = usePricing()
  const list = ref<OpenDeposit[]>([])
  /** A member's own come off by themselves, those of others are ticked. Here is what the cashier has turned round. */
  const turned = ref<Id[]>([])
  /** Hardly anybody who pays is one of those others: they share a row until one of them does. */
  const unfolded = ref(false)
  const taken = computed(() => list.value.filter(({ id }) => turned.value.includes(id) === !member()))

  async function load() {
    const { code, data } = await price(() => ScanPayApi.paymentDeposits({ users_id: member() || undefined }))
    if (code >= 0) list.value = data.list
  }
  /** For another customer. */
  function begin() {
    list.value = []
    turned.value = []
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
    turn(id: Id) {
      turned.value = turned.value.includes(id) ? turned.value.filter(one => one !== id) : [...turned.value, id]
    },
    /** What is left of an amount. */
    lower: (due: Money) => takeOff(due, asMoney(sum(taken.value.map(({ money }) => money))), '').due,
    sent: () => (taken.value.length ? { deposits: jsonText(taken.value.map(({ id }) => id)) } : {}),
  })
}

export type Deposits = ReturnType<typeof useDeposits>
