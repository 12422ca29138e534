import { ConsumptionRecordType, PaymentMethodId } from '@velmora/contract/codes'
import type { ConsumptionRecord } from '@velmora/contract/sales/records'
import type { Refunded } from '@velmora/contract/sales/refund'
import { isLost, type Id, type Money } from '@velmora/contract/wire'
import { computed, reactive, shallowRef } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { useRecordForm } from '@/components/forms/useRecordForm'
import { confirmed, showMessage } from '@/platform/dialogs'
import { hideLoading, showLoading, toast } from '@/platform/feedback'
import { signedInAsAdmin } from '@/platform/permission'
import { useAsk, useQuery } from '@/platform/screen'
import { storage } from '@/platform/storage'
import { spaced } from '@/platform/taps'
import { now, timestampToTime } from '@/platform/time'
import { printReceipt } from '@/printing/printReceipt'

/** What whoever takes a bill back has to know before. */
export const refundQuestion = (
  { lost_reward, elsewhere, cash, room }: { lost_reward?: Money; elsewhere?: boolean; cash?: { money: Money; day: string }; room?: string },
  question = '是否确认退单',
) =>
  [
    ...(Number(lost_reward ?? 0) ? [`该单送出的奖励金已用掉￥${lost_reward}，退款后无法收回`] : []),
    // The money would be missed in his own till's books.
    ...(elsewhere ? ['此单由其他店铺开出，退款会记入该店账目'] : []),
    ...(cash ? [`退出的现金￥${cash.money}从${cash.day}的收入中扣除，今天清点现金时请减去`] : []),
    ...(room ? [`${room}空闲时将重新开台，并暂停计时`] : []),
    question,
  ].join('\n')

/** Only of what he had paid online: the store has withdrawn that, or the provider keeps it. The rest goes back to him beside it. */
export const cashBack = (money: Money) => `顾客线上支付的￥${money}不能原路退回，请改退现金`

/** What whoever hands out the money has to know of a refund. */
export const refundNote = ({ cash_back, to_balance }: Refunded) =>
  [Number(cash_back) ? cashBack(cash_back) : '', Number(to_balance) ? `顾客已还的欠款￥${to_balance}已退至会员余额，请勿再退现金` : '']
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
  const info = shallowRef<ConsumptionRecord & { unreturned: Money; lost_reward: Money }>()
  const load = () =>
    form.load(
      () => ApiCatalogue.loginfoPc({ id, store_id }),
      record => (info.value = record),
    )
  void load()

  async function refund() {
    const record = info.value!
    if (record.is_wx_order) return toast('此订单为商城订单，不可直接退单，只能通过客户主动退单操作', 3000)
    const { store_id, extra, admin, created_at, pay_method } = record
    const day = created_at.slice(0, 10)
    const paid =
      day === timestampToTime(now(), 'ymd') ? undefined : pay_method.find(({ payment_id }) => payment_id === PaymentMethodId.cash)
    const question = refundQuestion({
      ...record,
      elsewhere: store_id !== storage.get('id'),
      cash: paid && { money: paid.money, day },
      // Guests have ordered the others themselves.
      room: admin.name && extra,
    })
    if (!(await confirmed(question))) return
    form.busy = true
    showLoading('处理中', true)
    const { code, msg, data } = await ask(ApiCatalogue.logRefund({ id }))
    hideLoading()
    form.busy = false
    if (isLost(code)) return toast(msg)
    if (code < 0) {
      // Another phone may have been first.
      void load()
      return refused(msg, record)
    }
    const note = refundNote(data)
    if (note) await showMessage(note, { title: '退单成功' })
    else toast('退单成功')
    form.leave(1000)
  }

  async function remove() {
    if (!signedInAsAdmin()) return toast('暂无权限')
    if (await form.send(ApiCatalogue.logdel({ id }), '删除成功')) form.leave(1000)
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
