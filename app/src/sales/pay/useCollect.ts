import { PaymentMethodId } from '@velmora/contract/codes'
import { asMoney, sum } from '@velmora/contract/money'
import type { BillPayment, ChangedBill, TakesDeposits } from '@velmora/contract/sales/checkouts'
import type { PaymentLine, PaymentMethodEntry } from '@velmora/contract/sales/payment'
import { jsonText, type Money, type RefusalReason } from '@velmora/contract/wire'
import { computed, nextTick, reactive, ref } from 'vue'
import type { CallOptions } from '@/api/http'
import { useOpenForm } from '@/api/openForm'
import { showMessage } from '@/platform/dialogs'
import { toast } from '@/platform/feedback'
import { offer, type Reply } from '@/platform/screen'
import { guardSecondTap } from '@/platform/taps'
import type { PrintReceipt } from '@/printing/printReceipt'
import type { Deposits } from '@/sales/bill/useDeposits'
import { sawPrice } from '@/sales/bill/usePricing'
import { useScanToCollect } from './scanToCollect'
import { useDebt } from './useDebt'
import { useMethods, type MethodOptions } from './useMethods'

const { scanned } = PaymentMethodId

/** The member's stored value among the methods. No bill names it as one. */
const balanceEntry = { id: 9 as never, name: '余额', img: '/static/payment/balance.svg' } satisfies PaymentMethodEntry

interface Checkout<Booked> extends MethodOptions {
  /** What the bill comes to. */
  due: () => Money
  /** What was paid in advance, where that may come off. */
  deposits?: Deposits
  /** What must be done before the customer pays; whether it was. */
  prepare?: () => Promise<boolean>
  /** Whether the member's stored value may pay all of it. */
  balance?: () => boolean
  /** What the member gives before it does; whether he did. */
  consent?: () => Promise<boolean>
  /** Whether the cashier is asked for the method where none is required, too; he may then go on without. */
  asks?: (owing: boolean) => boolean
  /** What is neither owed nor collected by the app cannot be left to the cashier: all is owed, or nothing. */
  owesAll?: boolean
  /** What is said of a debt that is larger than the bill. */
  tooMuch?: string
  /** What is left to pay may come off the member's balance, even below zero. */
  overdraws?: boolean
  /** Whether the bill can be settled as it stands; says what is missing. */
  ready: () => boolean
  book: (payment: Required<BillPayment> & TakesDeposits & { use_balance?: 1 }, options: CallOptions) => Promise<Reply<Booked>>
  booked: (data: Booked) => void
  /** The bill costs something else by now: what one unit of each line does. The screen shows the new total. */
  changed?: (prices: Money[]) => void
  /** The receipt that the bill may get. */
  print?: PrintReceipt
}

type Refused = { reason?: RefusalReason } | null

/** Takes the money for a bill, whatever way it comes, and books it. Goes with `CollectMoney`. */
export function useCollect<Booked>({
  due,
  deposits,
  prepare,
  balance = () => false,
  consent,
  asks = () => false,
  owesAll = false,
  tooMuch = '请重新输入小于等于欠款金额',
  overdraws = false,
  ready,
  book,
  booked,
  changed,
  print,
  ...methodOptions
}: Checkout<Booked>) {
  const { required, makeRequired, methods, method, markDefault, choose } = useMethods(methodOptions)
  const { arrears, owed, overdrawn, rest, withDebt } = useDebt(due, tooMuch)
  const choosing = ref(false)
  /** From the post until its refusal; once the bill is booked, until the screen closes. */
  const busy = ref(false)
  const sold = ref(false)
  /** Bluetooth is being asked whether it is on. */
  let checkingBluetooth = false
  const split = ref<PaymentLine[]>([])
  /** How the amount was split, until another method is chosen or something else is due: a refused bill is paid so, too. */
  const parts = computed(() => (asMoney(sum(split.value.map(({ money }) => money))) === rest.value ? split.value : []))
  const offered = computed(() => (balance() && !arrears.value ? [...methods.value, balanceEntry] : methods.value))
  const popup = ref<{ open(): void; close(): void } | null>(null)
  const scan = useScanToCollect(popup)

  const form = useOpenForm<Booked>({
    booked: finish,
    paid: () => (scan.paid.value ? { money: scan.paid.value, charge_id: scan.charge()! } : undefined),
  })

  function finish(data: Booked) {
    busy.value = sold.value = true
    choosing.value = false
    scan.forget()
    // What is said next stands where the sheet was.
    void nextTick(() => booked(data))
  }

  /** Whether the bill is free to be paid by scan, put aside or given another amount. `same`: its last charge still counts. */
  async function free(same = false): Promise<boolean> {
    if (busy.value) return false
    busy.value = true
    const free = await form.free()
    if (free && !same) scan.forget()
    busy.value = sold.value
    return free
  }

  async function settle(lines: PaymentLine[], extra: { use_balance?: 1 } = {}) {
    if (busy.value) return
    if (required.value && !extra.use_balance && sum(lines.map(({ money }) => money)).lt(due())) return toast('当前支付金额小于应收金额')
    // What he paid by scan for another amount.
    if (scan.paid.value && !lines.some(({ charge_id }) => charge_id === scan.charge()) && !(await free())) return
    busy.value = true
    const sent = { payment_method: jsonText(lines), due: asMoney(due()), ...deposits?.sent(), ...extra }
    const { code, msg, data } = await form.post(options => book(sent, options))
    if (code >= 0) return finish(data)
    busy.value = false
    const refused = data as Refused
    // He asks for his money, and is about to be charged again.
    if (refused?.reason === 'changed' && scan.paid.value) await showMessage(`${msg}。已扫码收款￥${scan.paid.value}，款项将退还顾客。`)
    else toast(msg)
    answerRefusal(refused)
  }

  /** What the cashier needs next after a refusal. */
  function answerRefusal(refused: Refused) {
    if (refused?.reason === 'changed') {
      scan.forget()
      choosing.value = false
      void deposits?.load()
      changed?.((refused as ChangedBill).prices)
    }
    if (refused?.reason === 'method') {
      makeRequired()
      askForMethod()
    }
  }

  function askForMethod() {
    // What was chosen before a refusal, or before the sheet was closed, still holds.
    if (!parts.value.length && !offered.value.some(({ id }) => id === method.value)) markDefault()
    choosing.value = true
    // Its button comes up where the one was that opened it, and a bill is paid by a tap.
    guardSecondTap(700)
  }

  async function scanAndSettle() {
    // Before anybody is charged again. Who was given up too early may have paid by now.
    if (scan.paid.value !== rest.value && !(await free(!scan.paid.value))) return
    if (!(await scan.collect(rest.value))) return
    form.paidBy(scan.charge()!)
    await settle(withDebt([{ id: scanned, money: rest.value, charge_id: scan.charge() }]))
  }

  function mayPay() {
    if (busy.value || checkingBluetooth || !ready()) return false
    // The amount due may have fallen since the debt was entered.
    if (Number(rest.value) >= 0) return true
    toast(tooMuch)
    return false
  }

  async function payFromBalance() {
    if (!consent || (await consent())) await settle([], { use_balance: 1 })
  }

  function pay() {
    if (parts.value.length) return void settle([...withDebt([]), ...parts.value])
    if (!method.value) return required.value ? toast('请选择支付方式') : void settle(withDebt([]))
    if (method.value === balanceEntry.id) return void payFromBalance()
    if (method.value === scanned) return void scanAndSettle()
    void settle(withDebt([{ id: method.value, money: rest.value }]))
  }

  const prepareAll = async () => (!deposits || (await sawPrice(due, deposits.prepare))) && (!prepare || (await prepare()))

  /** Goes on to pay once everything else is done. */
  async function whenPrepared(pay: () => void) {
    if (busy.value || checkingBluetooth) return
    if (prepare || deposits) {
      busy.value = true
      const done = await prepareAll().finally(() => (busy.value = false))
      if (!done) return
    }
    if (mayPay()) void withPrinter(pay)
  }

  /** Goes on once there is Bluetooth for the receipt. Whoever has paid gets his bill without it, too. */
  async function withPrinter(run: () => void) {
    if (!print?.print_ticket || scan.paid.value) return run()
    checkingBluetooth = true
    const on = await print.getopen()
    checkingBluetooth = false
    if (on && mayPay()) run()
  }

  /** The combined payment says here how the amount was split. */
  function getPost(lines: PaymentLine[]) {
    split.value = lines
    method.value = undefined
    void settle([...withDebt([]), ...lines])
  }

  return reactive({
    page: offer({ getPost }),
    methods: offered,
    parts,
    method,
    choosing,
    busy,
    /** It is booked: what follows stands before this screen, or closes it. */
    sold,
    arrears,
    owed,
    overdraws,
    overdrawn,
    popup,
    print,
    rest,
    free,
    getPost,
    choose(id: PaymentMethodId) {
      split.value = []
      choose(id)
    },
    split,
    /** What the customer has paid from his phone while the bill is not booked yet. */
    paid: scan.paid,
    cancelScan: scan.cancel,

    /** The main button: asks for the method where one is required. */
    save() {
      void whenPrepared(() => {
        if (scan.paid.value === rest.value) return void scanAndSettle()
        if (methodOptions.onBill) return pay()
        if (arrears.value && overdrawn.value && Number(due())) return void settle([], { use_balance: 1 })
        if (!(required.value || asks(arrears.value)) || !Number(rest.value)) {
          if (owesAll && arrears.value && Number(rest.value)) return toast('当前支付金额错误请重新核对')
          return void settle(withDebt([]))
        }
        askForMethod()
      })
    },
    pay,
    scan() {
      void whenPrepared(() => {
        if (!Number(due())) return toast('无需扫码收款')
        if (!Number(rest.value)) return toast(overdraws ? '无需扫码支付' : '欠款金额大于等于实收金额 不能扫码收款', 1500)
        void scanAndSettle()
      })
    },
  })
}

export type Collect = ReturnType<typeof useCollect>
