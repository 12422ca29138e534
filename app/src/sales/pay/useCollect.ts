import { PaymentMethodId } from '@velmora/contract/codes'
import { sum } from '@velmora/contract/money'
import type { PaymentLine } from '@velmora/contract/sales/payment'
import { computed, nextTick, reactive, ref, toValue, type MaybeRefOrGetter } from 'vue'
import { toast } from '@/platform/feedback'
import { offer } from '@/platform/screen'
import { guardSecondTap } from '@/platform/taps'
import type { PrintReceipt } from '@/printing/printReceipt'
import { checkouts, type Checkout } from './checkouts'
import { useScanToCollect } from './scanToCollect'
import { useBooking, type Bill } from './useBooking'
import { useDebt } from './useDebt'
import { balanceEntry, useMethods } from './useMethods'

interface Collected<Booked> extends Bill<Booked> {
  /** Whether the bill can be settled as it stands; says what is missing. */
  prepare?: () => boolean | Promise<boolean>
  /** Whether the member's stored value may pay all of it. */
  balance?: () => boolean
  /** The receipt that the bill may get. */
  print?: PrintReceipt
}

/** Takes the money for a bill, whatever way it comes, and books it. Goes with `CollectMoney`. */
export function useCollect<Booked>(checkout: MaybeRefOrGetter<Checkout>, bill: Collected<Booked>) {
  const { due, deposits, consent, prepare, balance, print } = bill
  const rules = computed(() => checkouts[toValue(checkout)])
  const { tooMuch, nothingLeft, methods: place } = rules.value
  const debt = useDebt(due, tooMuch)
  const { arrears, overdrawn, rest, withDebt } = debt
  const chosen = useMethods(rules.value, rest, () => !!balance?.() && !arrears.value)
  const { required, method, split, parts } = chosen
  const choosing = ref(false)
  const popup = ref<{ open(): void; close(): void } | null>(null)
  const scan = useScanToCollect(popup)
  const { busy, sold, alone, free, book, paidBy } = useBooking({ ...bill, booked }, scan)

  function booked(data: Booked) {
    choosing.value = false
    // What is said next stands where the sheet was.
    void nextTick(() => bill.booked(data))
  }

  async function settle(lines: PaymentLine[], extra: { use_balance?: 1 } = {}) {
    if (required.value && !extra.use_balance && sum(lines.map(({ money }) => money)).lt(due())) return toast('当前支付金额小于应收金额')
    const refused = await book(lines, extra)
    if (refused === 'changed') choosing.value = false
    if (refused !== 'method') return
    chosen.makeRequired()
    askForMethod()
  }

  function askForMethod() {
    chosen.mark()
    choosing.value = true
    // Its button comes up where the one was that opened it, and a bill is paid by a tap.
    guardSecondTap(700)
  }

  async function scanAndSettle() {
    if (!Number(due())) return toast('无需扫码收款')
    if (!Number(rest.value)) return toast(nothingLeft, 1500)
    // Before anybody is charged again. Who was given up too early may have paid by now.
    if (scan.paid.value !== rest.value && !(await free(!scan.paid.value))) return
    if (!(await scan.collect(rest.value))) return
    paidBy(scan.charge()!)
    await settle(withDebt([{ id: PaymentMethodId.scanned, money: rest.value, charge_id: scan.charge() }]))
  }

  /** As the cashier has chosen. */
  async function pay() {
    if (parts.value.length) return settle([...withDebt([]), ...parts.value])
    if (!method.value) return required.value ? toast('请选择支付方式') : settle(withDebt([]))
    if (method.value === PaymentMethodId.scanned) return scanAndSettle()
    if (method.value !== balanceEntry.id) return settle(withDebt([{ id: method.value, money: rest.value }]))
    if (!consent || (await consent.given())) return settle([], { use_balance: 1 })
  }

  /** The combined payment says here how the amount was split. */
  function getPost(lines: PaymentLine[]) {
    split.value = lines
    method.value = undefined
    void settle([...withDebt([]), ...lines])
  }

  /** Whether all else is done, and the cashier has seen what is due by now. */
  async function isReady(): Promise<boolean> {
    const shown = due()
    if ((deposits && !(await deposits.prepare())) || (prepare && !(await prepare()))) return false
    // Whoever has paid gets his bill without a receipt, too.
    if (print?.print_ticket && !scan.paid.value && !(await print.getopen())) return false
    if (due() !== shown) return (toast('请核对应收金额'), false)
    if (Number(rest.value) < 0) return (toast(tooMuch), false)
    return !rules.value.byCard || !consent || consent.given()
  }

  return reactive({
    ...debt,
    ...chosen,
    page: offer({ getPost }),
    choosing,
    busy,
    /** It is booked: what follows stands before this screen, or closes it. */
    sold,
    popup,
    print,
    free,
    /** What the customer has paid from his phone while the bill is not booked yet. */
    paid: scan.paid,
    cancelScan: scan.cancel,
    pay,

    /** The main button: asks for the method where one is required. */
    async save() {
      if (!(await alone(isReady))) return
      const { asks, owesAll } = rules.value
      if (scan.paid.value === rest.value) return scanAndSettle()
      if (place === 'onBill') return pay()
      if (arrears.value && overdrawn.value && Number(due())) return settle([], { use_balance: 1 })
      if (!Number(rest.value)) return settle(withDebt([]))
      if (required.value || asks === 'always' || (asks === 'owing' && arrears.value)) return askForMethod()
      if (owesAll && arrears.value) return toast('当前支付金额错误请重新核对')
      return settle(withDebt([]))
    },
    async scan() {
      if (await alone(isReady)) await scanAndSettle()
    },
  })
}

export type Collect = ReturnType<typeof useCollect>
