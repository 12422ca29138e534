import { IndustryId } from '@velmora/contract/codes'
import type { MemberRecord } from '@velmora/contract/members/profile'
import { asMoney, sum } from '@velmora/contract/money'
import type { PricedHandCard, RoomUnit } from '@velmora/contract/rooms/checkouts'
import type { BillPayment } from '@velmora/contract/sales/checkouts'
import type { Settled } from '@velmora/contract/sales/orders'
import type { PaymentLine } from '@velmora/contract/sales/payment'
import type { Flag, Money } from '@velmora/contract/wire'
import { reactive, toRefs } from 'vue'
import type { CallOptions, Reply } from '@/api/http'
import { now, timestampToTime } from '@/common/time'
import { storage } from '@/platform/storage'
import { PrintKind, type RoomBill } from '@/printing/receipt/data'
import { paymentName } from '@/printing/receipt/kinds'
import { useFinishSale } from '@/printing/useFinishSale'
import { useDiscount } from '@/sales/bill/useDiscount'
import { useConsent } from '@/sales/deduct/useConsent'
import { useCollect } from '@/sales/pay/useCollect'

interface Checkout {
  member: () => Partial<MemberRecord>
  /** Whether his cards may pay, and whether they pay for anything. */
  use_card: () => Flag
  byCard: () => boolean
  /** What is to be paid before the discount. */
  left: () => Money
  remark?: string
  prepare: () => Promise<boolean>
  book: (
    payment: Required<BillPayment> & { remark: string; created_at: string; discount: Money; autograph: string },
    options: CallOptions,
  ) => Promise<Reply<Settled>>
  /** What only the bill knows of its receipt. */
  receipt: () => RoomBill
  changed: () => void
}

/** What the checkouts of rooms and of hand cards do alike: the discount, what the member gives, the money, the receipt. Goes with `SettleBill`. */
export function useSettlement({ member, use_card, byCard, left, remark = '', prepare, book, receipt, changed }: Checkout) {
  const { discount, due } = useDiscount(left, '已超过优惠最大金额', '')
  const consent = useConsent(
    () => member().id ?? 0,
    () => ({
      password_open: use_card() ? member().password_open : undefined,
      is_autograph: byCard() ? member().is_autograph : undefined,
    }),
  )
  const finish = useFinishSale(PrintKind.roomBill, '操作成功！')
  let paid: PaymentLine[] = []

  const info = reactive({
    remark,
    /** Empty: when it is paid. */
    created_at: '',
  })

  const collect = useCollect<Settled>({
    due: () => due.value,
    prepare: async () => (await prepare()) && (await consent.given()),
    ready: () => true,
    print: finish.print,
    changed,
    book(payment, options) {
      paid = JSON.parse(payment.payment_method) as PaymentLine[]
      return consent.heard(book({ ...payment, ...info, discount: discount.value, autograph: consent.autograph }, options))
    },
    booked: settled => void finish(settled, collect.earlier ? undefined : receiptOf(settled), member()),
  })

  const receiptOf = ({ use_card, used_card }: Settled): RoomBill => ({
    ...receipt(),
    ...{ use_card, used_card, discount: discount.value, real_collect: due.value },
    created_at: info.created_at || timestampToTime(now(), 'str'),
    payment_method: paid.length ? [{ name: paid.map(({ id }) => paymentName(id)).join('、') }] : [],
  })

  return reactive({ discount, due, consent, ...toRefs(info), collect })
}

export type Settlement = ReturnType<typeof useSettlement>

export const unitsOf = (cards: PricedHandCard[]): RoomUnit[] => cards.flatMap(({ order }) => order.product)

/** These trades count units that are alike. */
export const mergesUnits = () => [IndustryId.bathing, IndustryId.drinks].some(trade => trade === storage.get('industry_id'))

/** There, a receipt has them in one line, but for those that a card or a coupon pays. */
export function receiptUnits(units: RoomUnit[]): RoomBill['products'] {
  const rows: NonNullable<RoomBill['products']> = []
  for (const { product, use_coupon_type, ...unit } of units) {
    const plain = mergesUnits() && !unit.use_card && !use_coupon_type
    const same = plain && rows.find(one => one.product_id === unit.product_id && !one.use_card && !one.use_coupon_type)
    if (same) Object.assign(same, { number: same.number! + unit.number, price: asMoney(sum([same.price!, unit.price])) })
    else rows.push({ ...unit, product_id: unit.product_id!, product: product ?? {}, use_coupon_type: use_coupon_type || undefined })
  }
  return rows
}
