// How the amount due is paid.
import { PaymentMethodId } from '@velmora/contract/codes'
import type { Id, Money } from '@velmora/contract/wire'
import { idsOf } from '../../platform/database/rows'
import { asMoney, Decimal, sum } from '../../platform/money'
import { Refusal, refuse, type Reason, type Shop } from '../../platform/shop'
import { methodRequired } from '../settings'
import type { Pay } from '../types'
import { findCharge, returnUnspent, spendCharge } from './charge'

const { arrears, scanned } = PaymentMethodId

const wrongAmount = '当前支付金额错误请重新核对'

export interface Payment {
  lines: { payment_id: PaymentMethodId; money: Money; charge_id?: Id }[]
  /** What stays owed. */
  arrears: Decimal
}

/** Checks how a bill is paid. Where the member's balance pays it all, there are no lines. */
export async function takePayment(
  shop: Shop,
  { pay, use_balance, due: shownDue, prices = [] }: Pick<Pay, 'pay' | 'use_balance' | 'due' | 'prices'>,
  due: Money,
): Promise<Payment> {
  const lines = use_balance ? [] : pay.filter(line => Number(line.money) > 0)
  const charge = lines.find(({ id }) => id === scanned)
  const charged = charge ? await findCharge(shop, charge) : undefined
  /** What was collected for another amount goes back to the customer. */
  const refuseAmount = (text: string, details?: { reason: Reason; data: object }): never => {
    throw new Refusal(text, { ...details, keep: charged ? tx => returnUnspent(tx, charged) : undefined })
  }
  if (shownDue !== undefined && !new Decimal(shownDue).eq(due))
    refuseAmount('账单已变动，请重新结算', { reason: 'changed', data: { prices } })
  if (new Set(idsOf(lines)).size < lines.length) refuse(wrongAmount)

  const owed = (paid: { id: Id; money: Money }[]) => sum(paid.filter(({ id }) => id === arrears).map(line => line.money))
  if (owed(lines).gt(due)) refuse('请重新输入小于等于欠款金额')
  let rest = new Decimal(due).minus(sum(lines.map(line => line.money)))
  if (lines.every(({ id }) => id === arrears)) {
    // What no method names was collected outside the app.
    if (rest.gt(0) && !use_balance && (await methodRequired(shop))) refuse('请选择支付方式', { reason: 'method' })
    rest = new Decimal(0)
  }
  // Parts that were rounded one by one may miss the sum by a cent: the last one that was not collected already takes it.
  const last = lines.findLast(({ id }) => id !== scanned)
  const most = last ? '0.01' : '0'
  if (rest.gt(most)) refuseAmount('当前支付金额小于应收金额')
  if (rest.lt(`-${most}`)) refuseAmount(wrongAmount)

  if (charged) await spendCharge(shop, charged)
  const paid = lines.map(line => (line === last ? { ...line, money: asMoney(rest.plus(line.money)) } : line))
  return {
    arrears: owed(paid),
    lines: paid.map(({ id, money }) => ({ payment_id: id, money, charge_id: id === scanned ? charged : undefined })),
  }
}
