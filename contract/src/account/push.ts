import type { ConsumptionRecordType } from '../codes'
import type { Call, Flag, Id, Money } from '../wire'

/** What the shop is told at once, wherever its people are. */
export type PushMessage =
  /** A payment arrived. `record_type`: what kind of bill it paid. */
  | {
      event: 'scanPay'
      data: { id: Id; record_type?: ConsumptionRecordType; type: 'amount' | 'wechat' | 'alipay' | 'card'; amount: Money }
    }
  /** A customer booked. */
  | { event: 'subscribe'; data: { id: Id } }
  /** A mall order: status 1 is to be shipped, others are picked up. */
  | { event: 'wechat_order'; data: { id: Id; status: number; ziti: Flag } }
  /** A customer has paid, and no bill has come of it. */
  | { event: 'unheard'; data: { money: Money } }

export interface PushCalls {
  '/setJPushId': Call<{ jpush_id: string }>
  '/resetBadge': Call
}
