import type { MemberRecord } from '@velmora/contract/members/profile'
import type { Booked, TakesDeposits } from '@velmora/contract/sales/checkouts'
import type { OrderPayment } from '@velmora/contract/sales/orders'
import type { Flag, Money } from '@velmora/contract/wire'
import { reactive, toRefs } from 'vue'
import type { CallOptions } from '@/api/http'
import type { Reply } from '@/platform/screen'
import type { PrintKind } from '@/printing/receipt/data'
import { useFinishSale } from '@/printing/useFinishSale'
import { useDeposits } from '@/sales/bill/useDeposits'
import { useDiscount } from '@/sales/bill/useDiscount'
import { useConsent } from '@/sales/deduct/useConsent'
import { useCollect } from '@/sales/pay/useCollect'

interface Checkout<Data extends Booked> {
  member: () => Partial<MemberRecord>
  /** Whether his cards may pay, and whether they pay for anything. */
  use_card: () => Flag
  byCard: () => boolean
  /** What is to be paid before the discount. */
  left: () => Money
  remark?: string
  prepare: () => Promise<boolean>
  book: (payment: Required<Omit<OrderPayment, 'deposits'>> & TakesDeposits, options: CallOptions) => Promise<Reply<Data>>
  receipt: PrintKind
  changed: () => void
}

/** What the checkouts of rooms, hand cards and cars do alike: the discount, what the member gives, the money, the receipt. Goes with `SettleBill`. */
export function useSettlement<Data extends Booked>({
  member,
  use_card,
  byCard,
  left,
  remark = '',
  prepare,
  book,
  receipt,
  changed,
}: Checkout<Data>) {
  const deposits = useDeposits(left, () => member().id)
  const { discount, due } = useDiscount(() => deposits.left, '已超过优惠最大金额', '')
  const consent = useConsent(
    () => member().id ?? 0,
    () => ({
      password_open: use_card() ? member().password_open : undefined,
      is_autograph: byCard() ? member().is_autograph : undefined,
    }),
  )
  const finish = useFinishSale(receipt, '操作成功！')

  const info = reactive({
    remark,
    /** Empty: when it is paid. */
    created_at: '',
  })

  const collect = useCollect<Data>('order', {
    due: () => due.value,
    deposits,
    consent,
    prepare,
    print: finish.print,
    changed,
    book: (payment, options) => book({ ...payment, ...info, discount: discount.value, autograph: consent.autograph }, options),
    booked: finish,
  })

  return reactive({
    get nameless() {
      return !member().id
    },
    discount,
    due,
    deposits,
    consent,
    ...toRefs(info),
    collect,
  })
}

export type Settlement = ReturnType<typeof useSettlement>
