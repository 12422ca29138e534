import type { Call, Flag, Id, Money } from './wire'

/** 1 WeChat, 2 Alipay, 3 card terminal, 4 cash, 5 arrears, 6 other, 7 Douyin, 8 Meituan, 10 the code on the customer's phone. */
export type PaymentMethodId = 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 10

export interface PaymentMethodEntry {
  id: PaymentMethodId
  name: string
  img: string
}

export interface PaymentCalls {
  /** In the order that screens rely on: arrears fifth, the code on the customer's phone last. */
  '/payment/method': Call<undefined, { payment: PaymentMethodEntry[] }>
  '/payment/scanPay': Call<{ authCode: string; tradeAmt: Money }, { id: Id }>
  /** Refused once the charge has failed. */
  '/payment/status': Call<{ id: Id }, { payment_status: Flag }>
}
