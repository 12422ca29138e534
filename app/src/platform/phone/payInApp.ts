import { confirmed } from '../dialogs'

/** What the service prepared for the provider's app. */
export type PaymentOrder = Record<string, unknown>

/**
 * Has the user pay in the provider's app. Whether he did is only what the phone says: the service hears from the provider itself.
 * Without a provider the sandbox's cashier asks in its place.
 */
export async function payInApp(provider: 'wxpay' | 'alipay', order: PaymentOrder): Promise<boolean> {
  const { sandbox, amount, title } = order
  if (typeof sandbox !== 'string') return false
  const name = provider === 'wxpay' ? '微信支付' : '支付宝'
  const pays = await confirmed(`${title}\n￥${amount}`, name, '立即支付')
  const origin = import.meta.env.VITE_SERVICE ?? ''
  const body = JSON.stringify({ status: pays ? 'paid' : 'refused' })
  const reply = await fetch(origin + sandbox, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body }).catch(
    () => undefined,
  )
  return pays && !!reply?.ok
}
