import { asMoney, Decimal, sum } from '@velmora/contract/money'
import type { OpenDeposit } from '@velmora/contract/sales/payment'
import { jsonText, type Id, type Money } from '@velmora/contract/wire'
import { computed, reactive, ref, watch } from 'vue'
import { ScanPayApi } from '@/api/catalogue'
import { toast } from '@/platform/feedback'
import { onShow } from '@/platform/screen'
import { open } from '@/platform/stack'
import { takeOff } from '@/sales/offers/storeOffers'
import { usePricing } from './usePricing'

/** What customers who have come had paid for their bookings, and what of it comes off a bill of so much. Goes with `DepositRows` and `useCollect`. */
export function useDeposits(
  bill: () => Money,
  member: () => Id | '' | undefined = () => undefined,
  /** A member's own come off by themselves, those of others once they are ticked. */
  ticked = ref<Id[]>([]),
) {
  const { price, prepare } = usePricing()
  const list = ref<OpenDeposit[]>([])
  /** Those of who is still waited for: they come off once he is said to have come. */
  const awaited = ref<Omit<OpenDeposit, 'id'>[]>([])
  /** Hardly anybody who pays is one of those others: they share a row until one of them does. */
  const unfolded = ref(false)
  const taken = computed(() => (member() ? list.value : list.value.filter(({ id }) => ticked.value.includes(id))))
  const paid = computed(() => asMoney(sum(taken.value.map(({ money }) => money))))
  /** What is left of the bill, and how much of them that took. */
  const result = computed(() => takeOff(bill(), '0', paid.value))

  // Others have no balance for what is left of it.
  watch(
    () => !member() && Number(result.value.discount) < Number(paid.value),
    tooMuch => {
      if (!tooMuch) return
      ticked.value = []
      toast('定金多于账单，请先在“收入明细”退还定金', 3000)
    },
    { flush: 'post' },
  )

  async function load() {
    const { code, data } = await price(() => ScanPayApi.paymentDeposits({ users_id: member() || undefined }))
    if (code >= 0) ({ list: list.value, awaited: awaited.value } = data)
  }

  /** Whose booking is open above the bill, since it is he who pays. */
  let payer: Id | undefined
  function openBooking(id: Id) {
    payer = id
    open('/pages/tabbar/home/BookingManagement/Appointmentdetails', { id })
  }
  onShow(async () => {
    if (!payer) return
    await load()
    ticked.value.push(...list.value.filter(({ booking_id }) => booking_id === payer).map(({ id }) => id))
    payer = undefined
  })

  /** For another customer. */
  function begin() {
    list.value = awaited.value = []
    ticked.value = []
    unfolded.value = false
    void load()
  }
  watch(member, begin)
  void load()

  return reactive({
    list,
    awaited,
    ticked,
    own: computed(() => !!member()),
    folded: computed(() => !member() && list.value.length + awaited.value.length > 1 && !unfolded.value && !ticked.value.length),
    unfold: () => void (unfolded.value = true),
    openBooking,
    load,
    begin,
    prepare,
    left: computed(() => result.value.due),
    off: computed(() => result.value.discount),
    /** What a member's bill does not need. */
    toBalance: computed(() => asMoney(member() ? new Decimal(paid.value).minus(result.value.discount) : 0)),
    sent: () => ({ deposits: jsonText(taken.value.map(({ id }) => id)) }),
  })
}

export type Deposits = ReturnType<typeof useDeposits>
