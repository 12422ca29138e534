import { ConsumptionRecordType } from '@velmora/contract/codes'
import type { ConsumptionRecord, LostGifts, RecordDetails } from '@velmora/contract/sales/records'
import type { Refunded } from '@velmora/contract/sales/refund'
import { isLost, type Id, type Money } from '@velmora/contract/wire'
import { computed, reactive, shallowRef } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { useRecordForm } from '@/components/forms/useRecordForm'
import { confirmed, showMessage } from '@/platform/dialogs'
import { hideLoading, showLoading, toast } from '@/platform/feedback'
import { signedInAsAdmin } from '@/platform/permission'
import { onShow, useAsk, useQuery } from '@/platform/screen'
import { spaced } from '@/platform/taps'
import { printReceipt } from '@/printing/printReceipt'

/** Before a refund nobody has to know more than what it loses. */
export const refundQuestion = ({ lost_reward, lost_points, lost_coupons }: Partial<LostGifts>, question = '是否确认退单') =>
  [
    Number(lost_reward) ? `送出的奖励金已用掉￥${lost_reward}，无法收回` : '',
    lost_points ? `送出的积分已用掉${lost_points}，无法收回` : '',
    Number(lost_coupons) ? `送出的优惠券已抵扣￥${lost_coupons}，无法收回` : '',
    question,
  ]
    .filter(Boolean)
    .join('\n')

/** Only of what he had paid online: the store has withdrawn that, or the provider keeps it. The rest goes back to him beside it. */
export const cashBack = (money: Money) => `线上付款￥${money}请改退现金`

/** What whoever hands out the money has to know of a refund. */
export const refundNote = ({ cash_back, online, to_balance, off_till, deposit, is_expire }: Refunded) =>
  [
    Number(cash_back) ? cashBack(cash_back) : '',
    Number(online) ? `线上付款￥${online}将自动退回顾客，这笔请勿再退现金` : '',
    Number(to_balance) ? `已还的欠款￥${to_balance}已退至余额，这笔请勿再退现金` : '',
    Number(deposit) ? `已付定金￥${deposit}留待下次抵扣，要退还请另退“预约定金”单` : '',
    Number(off_till) ? `今天对账时，现金请减去￥${off_till}` : '',
    is_expire ? '会员卡已过期，退回的次数或余额要延长有效期后才能用' : '',
  ]
    .filter(Boolean)
    .join('\n')

type Print = ReturnType<typeof printReceipt>

/**
 * The record that a details screen was opened with: loaded, printed once more, taken back, deleted.
 * `refused` says what a refusal of the refund means, where a message is not enough.
 */
export function useRecord({
  print,
  refused = msg => toast(msg),
}: {
  print: (record: ConsumptionRecord, showPrint: Print['showPrint']) => void
  refused?: (msg: string, record: ConsumptionRecord) => unknown
}) {
  const { id = 0, store_id, index = '' } = useQuery<{ id: Id; store_id: Id; index: number | string }>()
  const ask = useAsk()
  const form = useRecordForm()
  const printer = printReceipt()
  const info = shallowRef<RecordDetails>()
  const load = () =>
    form.load(
      () => ApiCatalogue.loginfoPc({ id, store_id }),
      record => (info.value = record),
    )
  // What a refusal led to may have taken it back meanwhile.
  onShow(() => void load())

  async function refund() {
    const record = info.value!
    if (record.is_wx_order) return toast('此订单为商城订单，不可直接退单，只能通过客户主动退单操作', 3000)
    if (!(await confirmed(refundQuestion(record)))) return
    form.busy = true
    showLoading('处理中', true)
    const { code, msg, data } = await ask(ApiCatalogue.logRefund({ id }))
    hideLoading()
    form.busy = false
    if (isLost(code)) return toast(msg)
    if (code < 0) {
      await load()
      // Another phone may have been first: nothing is left to do.
      return info.value!.refund ? toast(msg) : refused(msg, record)
    }
    const note = refundNote(data)
    if (note) await showMessage(note, { title: '退单成功' })
    else toast('退单成功')
    form.leave(1000)
  }

  async function remove() {
    if (!signedInAsAdmin()) return toast('暂无权限')
    if ((await confirmed('是否确认删除')) && (await form.send(ApiCatalogue.logdel({ id }), '删除成功'))) form.leave(1000)
  }

  return reactive({
    form,
    info,
    printer,
    /** Only lists from which a record was opened with its place let it be taken back. */
    refundable: computed(() => info.value?.refund === 0 && info.value.type !== ConsumptionRecordType.voided && String(index) !== ''),
    print: spaced(() => info.value && print(info.value, printer.showPrint), undefined, 4000),
    refund,
    remove,
  })
}

export type RecordOnScreen = ReturnType<typeof useRecord>
