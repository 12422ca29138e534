// How the demo shop runs.
import type { DemoCall } from '.'

export async function fillSettings(call: DemoCall) {
  await call('/setting/post', { key: 'integral', card_money: 100, use_card_money: 20, sell_money: 10, exchange_min: 200, expire_days: 730 })
  await call('/setting/post', { key: 'payment_commission', payment_method_open: 1 })
  await call('/print/save', { qrcode_switch: 1, endnote: '谢谢惠顾，欢迎再次光临' })
}
