// Messages to phones that have the app, through JPush.
import { refuse } from '../../shop'
import type { Message } from '../index'

/** It knows nobody of that name any more. */
const unknownPhone = 1011

export function push({ JPUSH_APP, JPUSH_SECRET }: Record<'JPUSH_APP' | 'JPUSH_SECRET', string>, server = 'https://api.jpush.cn') {
  const authorization = `Basic ${Buffer.from(`${JPUSH_APP}:${JPUSH_SECRET}`).toString('base64')}`
  return async ({ to, text, badge = 0, extras }: Message) => {
    const notice = { alert: text, extras: extras && { ...extras, data: JSON.stringify(extras.data) } }
    const reply = await fetch(`${server}/v3/push`, {
      method: 'POST',
      headers: { Authorization: authorization, 'Content-Type': 'application/json' },
      body: JSON.stringify({
        platform: 'all',
        audience: { registration_id: [to] },
        notification: { android: { ...notice, badge_set_num: Math.min(badge, 99) }, ios: { ...notice, badge, sound: 'default' } },
      }),
      signal: AbortSignal.timeout(10_000),
    })
    if (reply.ok) return
    const { error } = (await reply.json().catch(() => ({}))) as { error?: { code: number } }
    if (error?.code === unknownPhone) refuse('该手机已不再接收推送', { reason: 'undeliverable' })
    throw new Error(`JPush: ${reply.status} ${error?.code ?? ''}`)
  }
}
