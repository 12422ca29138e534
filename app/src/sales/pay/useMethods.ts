import { PaymentMethodId } from '@velmora/contract/codes'
import { asMoney, sum } from '@velmora/contract/money'
import type { PaymentLine, PaymentMethodEntry } from '@velmora/contract/sales/payment'
import type { Money } from '@velmora/contract/wire'
import { computed, ref, type Ref } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { toast } from '@/platform/feedback'
import { useAsk } from '@/platform/screen'
import { storage } from '@/platform/storage'
import type { Rules } from './checkouts'

/** The member's stored value among the methods. No bill names it as one. */
export const balanceEntry = { id: 9 as never, name: '余额', img: '/static/payment/balance.svg' } satisfies PaymentMethodEntry

/** The ways in which a customer may pay, and what the cashier has chosen: one of them, or two that share what there is to collect. */
export function useMethods({ methods: place, scans }: Rules, rest: Ref<Money>, balance: () => boolean) {
  const ask = useAsk()
  /** Without it, money may be collected outside the app. */
  const required = ref(place === 'named' || !!storage.get('payment_method_open'))
  const marks = place === 'marked' || place === 'onBill'
  const loaded = ref<PaymentMethodEntry[]>([])
  const methods = computed(() => (balance() ? [...loaded.value, balanceEntry] : loaded.value))
  const method = ref<PaymentMethodId>()
  const split = ref<PaymentLine[]>([])
  /** The split for as long as it pays just what is due. */
  const parts = computed(() => (asMoney(sum(split.value.map(({ money }) => money))) === rest.value ? split.value : []))

  /** What was chosen before a refusal, or before the sheet was closed, still holds. */
  function mark() {
    if (parts.value.length || methods.value.some(({ id }) => id === method.value)) return
    method.value = required.value && marks ? methods.value[0]?.id : undefined
  }

  async function load() {
    const { code, msg, data } = await ask.patiently(() => ApiCatalogue.paymentmethod())
    if (code < 0) return toast(msg)
    const { arrears, scanned } = PaymentMethodId
    loaded.value = data.payment.filter(({ id }) => (id !== arrears || place === 'named') && (id !== scanned || scans))
    mark()
  }
  void load()

  return {
    required,
    methods,
    method,
    split,
    parts,
    mark,
    /** The service wants one: the store has switched that on since. */
    makeRequired() {
      storage.set('payment_method_open', true)
      required.value = true
    },
    /** A second tap on the marked method takes it back, unless it was marked for the cashier. */
    choose(id: PaymentMethodId) {
      split.value = []
      method.value = method.value === id && !(required.value && place === 'marked') ? undefined : id
    },
  }
}
