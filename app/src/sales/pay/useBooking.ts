import { asMoney } from '@velmora/contract/money'
import type { BillPayment, ChangedBill, TakesDeposits } from '@velmora/contract/sales/checkouts'
import type { PaymentLine } from '@velmora/contract/sales/payment'
import { jsonText, type Money, type RefusalReason } from '@velmora/contract/wire'
import { ref } from 'vue'
import type { CallOptions } from '@/api/http'
import { useOpenForm } from '@/api/openForm'
import { showMessage } from '@/platform/dialogs'
import { toast } from '@/platform/feedback'
import type { Reply } from '@/platform/screen'
import type { Deposits } from '@/sales/bill/useDeposits'
import type { Consent } from '@/sales/deduct/useConsent'
import type { ScanToCollect } from './scanToCollect'

type Payment = Required<BillPayment> & TakesDeposits & { use_balance?: 1 }

export interface Bill<Booked> {
  /** What it comes to. */
  due: () => Money
  /** What was paid in advance, where that may come off. */
  deposits?: Deposits
  /** What the member gives before his cards or his stored value pay. */
  consent?: Consent
  book: (payment: Payment, options: CallOptions) => Promise<Reply<Booked>>
  booked: (data: Booked) => void
  /** It costs something else by now: what one unit of each line does. The screen shows the new total. */
  changed?: (prices: Money[]) => void
}

type Refused = { reason?: RefusalReason } | null

/** Books a bill with its payment, once, whatever replies are lost. What a customer has paid by scan ends in a bill, or goes back to him. */
export function useBooking<Booked>({ due, deposits, consent, book, booked, changed }: Bill<Booked>, scan: ScanToCollect) {
  /** While something is done about the bill; once it is booked, until the screen closes. */
  const busy = ref(false)
  const sold = ref(false)

  const form = useOpenForm<Booked>({
    booked: finish,
    paid: () => (scan.paid.value ? { money: scan.paid.value, charge_id: scan.charge()! } : undefined),
  })

  function finish(data: Booked) {
    busy.value = sold.value = true
    scan.forget()
    booked(data)
  }

  /** Keeps everybody else off the bill meanwhile. */
  async function alone(work: () => Promise<boolean>): Promise<boolean> {
    if (busy.value) return false
    busy.value = true
    return work().finally(() => (busy.value = sold.value))
  }

  /** Whether the bill is free to be paid by scan, put aside or given another amount. `same`: its last charge still counts. */
  async function free(same = false): Promise<boolean> {
    const free = await alone(form.free)
    if (free && !same) scan.forget()
    return free
  }

  /** Answers why the bill was refused, where the service says so. */
  async function post(lines: PaymentLine[], extra: { use_balance?: 1 } = {}): Promise<RefusalReason | undefined> {
    // What he paid by scan for another amount.
    if (scan.paid.value && !lines.some(({ charge_id }) => charge_id === scan.charge()) && !(await free())) return
    if (busy.value) return
    busy.value = true
    const sent = { payment_method: jsonText(lines), due: asMoney(due()), ...deposits?.sent(), ...extra }
    const { code, msg, data } = await form.post(options => {
      const reply = book(sent, options)
      return consent ? consent.checkReply(reply) : reply
    })
    if (code >= 0) return void finish(data)
    busy.value = false
    const { reason } = (data as Refused) ?? {}
    // He asks for his money, and is about to be charged again.
    if (reason === 'changed' && scan.paid.value) await showMessage(`${msg}。已扫码收款￥${scan.paid.value}，款项将退还顾客。`)
    else toast(msg)
    if (reason === 'changed') {
      scan.forget()
      void deposits?.load()
      changed?.((data as ChangedBill).prices)
    }
    return reason
  }

  return { busy, sold, alone, free, book: post, paidBy: form.paidBy }
}
