import type { WechatPaymentOptions } from '@capgo/capacitor-wechat'
import { confirmed } from '../dialogs'
import { openWeb } from './device'

/** What the service prepared for the provider's app. */
export type PaymentOrder = Record<string, unknown>

/**
 * Has the user pay in the provider's app. Whether he did is only what the phone says: the service hears from the provider itself.
 * Without a provider the sandbox's cashier asks in its place.
 */
export async function payInApp(provider: 'wxpay' | 'alipay', order: PaymentOrder): Promise<boolean> {
  const { wechat, link, sandbox, amount, title } = order
  if (wechat) return payInWechat(wechat as WechatPaymentOptions)
  const name = provider === 'wxpay' ? '微信支付' : '支付宝'
  const pays = await confirmed(`${title}\n￥${amount}`, name, '立即支付')
  if (typeof sandbox === 'string') return tellSandbox(sandbox, pays)
  if (!pays || typeof link !== 'string') return false
  openWeb(link)
  // Nobody tells a browser how it went.
  return confirmed('付款后请回到这里', name, '已完成支付', false, '还没有支付')
}

/** An app of its own hands over to WeChat, and hears from it. */
async function payInWechat(order: WechatPaymentOptions): Promise<boolean> {
  const { CapacitorWechat } = await import('@capgo/capacitor-wechat')
  return CapacitorWechat.sendPaymentRequest(order).then(
    () => true,
    () => false,
  )
}

async function tellSandbox(cashier: string, pays: boolean): Promise<boolean> {
  const origin = import.meta.env.VITE_SERVICE ?? ''
  const body = JSON.stringify({ status: pays ? 'paid' : 'refused' })
  const reply = await fetch(origin + cashier, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body }).catch(
    () => undefined,
  )
  return pays && !!reply?.ok
}
