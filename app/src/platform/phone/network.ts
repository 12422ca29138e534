import { Network } from '@capacitor/network'
import { toast } from '@/platform/feedback'

export const networkError = '网络错误，请检查网络！！！'

let watching = false

/** From the first failure on, the user is told whenever the phone goes offline. */
export function watchNetwork() {
  if (watching) return
  watching = true
  void Network.addListener('networkStatusChange', ({ connected }) => connected || toast(networkError, 1000))
}
