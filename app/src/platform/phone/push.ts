// The phone's push service. A browser has none.
import { Capacitor } from '@capacitor/core'
import type { PushMessage } from '@velmora/contract/account/push'

/** What happens when a message arrives, and when the user taps it. */
export const pushListeners: Partial<Record<'received' | 'opened', (message: PushMessage) => void>> = {}

const plugin = () => import('capacitor-plugin-jpush')

let started = false

/** Starts the push service, if the user lets it: not before he has signed in, and with that agreed to the privacy terms. Without it messages come while the app is open. */
export async function auora() {
  if (started || !Capacitor.isNativePlatform()) return
  started = true
  await startPush().catch(() => (started = false))
}

async function startPush() {
  const { JPush } = await plugin()
  await JPush.addListener('notificationReceived', ({ rawData }) => heard('received', rawData.extra))
  await JPush.addListener('notificationOpened', ({ rawData }) => heard('opened', rawData.extra))
  // The first screen comes before the phone's question.
  await new Promise(resolve => setTimeout(resolve, 500))
  const { permission } = await JPush.requestPermissions()
  if (permission === 'granted') await JPush.startJPush()
}

function heard(moment: keyof typeof pushListeners, { event, data }: { event?: PushMessage['event']; data?: unknown } = {}) {
  if (event) pushListeners[moment]?.({ event, data: typeof data === 'string' ? JSON.parse(data) : data } as PushMessage)
}

export async function setPushBadge() {
  const { JPush } = await plugin()
  await JPush.setBadgeNumber({ badge: 0 })
}

/** By which the push service knows this phone; empty where there is no such service. */
export async function pushId(): Promise<string> {
  if (!Capacitor.isNativePlatform()) return ''
  const { JPush } = await plugin()
  return JPush.getRegistrationID().then(
    ({ registrationId }) => registrationId,
    () => '',
  )
}
