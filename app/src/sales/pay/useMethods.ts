import { PaymentMethodId } from '@velmora/contract/codes'
import type { PaymentMethodEntry } from '@velmora/contract/sales/payment'
import { ref } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { toast } from '@/platform/feedback'
import { useAsk } from '@/platform/screen'
import { storage } from '@/platform/storage'

export interface MethodOptions {
  /** The methods stand on the bill itself, so that nobody is asked. */
  onBill?: boolean
  /** The cashier names the method of every bill by himself. That it stays owing is one of them. */
  named?: boolean
  /** Where a method is required, none is marked until the cashier chooses one. */
  unmarked?: boolean
}

/** The ways in which a customer may pay, and the one that is marked. */
export function useMethods({ onBill = false, named = false, unmarked = false }: MethodOptions) {
  const ask = useAsk()
  /** Without it, money may be collected outside the app. */
  const required = ref(named || !!storage.get('payment_method_open'))
  const methods = ref<PaymentMethodEntry[]>([])
  const method = ref<PaymentMethodId>()

  const markDefault = () => void (method.value = required.value && !named && !unmarked ? methods.value[0]?.id : undefined)

  async function load() {
    const { code, msg, data } = await ask.patiently(() => ApiCatalogue.paymentmethod())
    if (code < 0) return toast(msg)
    const { arrears, scanned } = PaymentMethodId
    // On the bill, the code on the customer's phone has a button of its own.
    methods.value = data.payment.filter(({ id }) => named || (id !== arrears && !(onBill && id === scanned)))
    markDefault()
  }
  void load()

  /** The service wants one: the store has switched that on since. */
  function makeRequired() {
    storage.set('payment_method_open', true)
    required.value = true
  }

  /** A second tap on the marked method takes it back, unless the cashier was asked for one. */
  function choose(id: PaymentMethodId) {
    const optional = onBill || named || unmarked || !required.value
    method.value = method.value === id && optional ? undefined : id
  }

  return { required, makeRequired, methods, method, markDefault, choose }
}
