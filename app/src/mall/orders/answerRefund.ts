import { MallRefundState } from '@velmora/contract/mall/orders'
import type { Id } from '@velmora/contract/wire'
import { ApiCatalogue } from '@/api/catalogue'
import type { RecordForm } from '@/components/forms/useRecordForm'
import { confirmed, showMessage } from '@/platform/dialogs'
import { Toast } from '@/platform/feedback'
import { may } from '@/platform/permission'
import { cashBack } from '@/sales/records/useRecord'

/** What the store says to a customer who wants his money back. Whether it was said. */
export async function answerRefund(form: RecordForm, id: Id, refund: typeof MallRefundState.agreed | typeof MallRefundState.refused) {
  if (!may('shipment')) return (Toast(), false)
  const agrees = refund === MallRefundState.agreed
  if (!(await confirmed(agrees ? '是否同意退款' : '是否拒绝退款'))) return false
  const said = agrees ? '已同意申请' : '已拒绝申请'
  const answered = await form.answer(ApiCatalogue.orderrefund({ id, refund }), said)
  if (Number(answered?.data.cash_back)) await showMessage(cashBack(answered!.data.cash_back), { title: said })
  return !!answered
}
