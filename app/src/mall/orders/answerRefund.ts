import { MallRefundState, type MallOrder } from '@velmora/contract/mall/orders'
import { ApiCatalogue } from '@/api/catalogue'
import type { RecordForm } from '@/components/forms/useRecordForm'
import { confirmed, showMessage } from '@/platform/dialogs'
import { Toast } from '@/platform/feedback'
import { may } from '@/platform/permission'
import { cashBack, refundQuestion } from '@/sales/records/useRecord'

/** What the store says to a customer who wants his money back. Whether it was said. */
export async function answerRefund(
  form: RecordForm,
  { id, checked_num, ...lost }: Pick<MallOrder, 'id' | 'checked_num' | 'lost_reward' | 'lost_points'>,
  refund: typeof MallRefundState.agreed | typeof MallRefundState.refused,
) {
  if (!may('shipment')) return (Toast(), false)
  const agrees = refund === MallRefundState.agreed
  // All of it is paid back, and goes back into stock.
  const question = checked_num ? `顾客已取走${checked_num}件，请先收回。\n是否同意全额退款？` : '是否同意退款'
  if (!(await confirmed(agrees ? refundQuestion(lost, question) : '是否拒绝退款'))) return false
  const said = agrees ? '已同意申请' : '已拒绝申请'
  const answered = await form.answer(ApiCatalogue.orderrefund({ id, refund }), said)
  if (Number(answered?.data.cash_back)) await showMessage(cashBack(answered!.data.cash_back), { title: said })
  return !!answered
}
