import type { PaymentMethodId } from '../codes'
import type { Call, Flag, Id, Money } from '../wire'

export const methodNames: Record<PaymentMethodId, string> = {
  1: '微信',
  2: '支付宝',
  3: '刷卡',
  4: '现金',
  5: '欠款',
  6: '其他',
  7: '抖音',
  8: '美团',
  10: '扫码收款',
}

export interface PaymentLine {
  id: PaymentMethodId
  money: Money
  /** Money from the code on the customer's phone: which charge brought it. */
  charge_id?: Id
}

export interface PaymentMethodEntry {
  id: PaymentMethodId
  name: string
  img: string
}

/** What somebody who has arrived had paid for his booking, and no bill has taken off yet. */
export interface OpenDeposit {
  id: Id
  booking_id: Id
  people: string
  money: Money
}

export interface PaymentCalls {
  /** In the order that screens rely on: arrears fifth, the code on the customer's phone last. */
  '/payment/method': Call<undefined, { payment: PaymentMethodEntry[] }>
  /** Of a member or, for a bill without one, of everybody. Whoever is still waited for may be at the counter, too. */
  '/payment/deposits': Call<{ users_id?: Id }, { list: OpenDeposit[]; awaited: Omit<OpenDeposit, 'id'>[] }>
  '/payment/scanPay': Call<{ authCode: string; tradeAmt: Money }, { id: Id }>
  /** Refused once the charge has failed. */
  '/payment/status': Call<{ id: Id }, { payment_status: Flag }>
}
