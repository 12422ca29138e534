import type { PaymentMethodId } from '@velmora/contract/sales'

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
