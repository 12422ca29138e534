import { Network } from '@capacitor/network'
import { toast } from '@/platform/feedback'

export const networkError = '网络错误，请检查网络！！！'

let watching = false

/** From the first failure on, the user is told whenever the phone goes offline. */
export function watchNetwork() {
  if (watching) return
  watching = true
  // Without a network, the browser cannot load what watches it.
  Network.addListener('networkStatusChange', ({ connected }) => connected || toast(networkError, 1000)).catch(() => (watching = false))
}
