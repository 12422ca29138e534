import { Capacitor } from '@capacitor/core'
import { confirmed } from '@/platform/dialogs'

const explained = 'camera-explained'

/** Says once, before the phone asks, what the camera is for. The answer is whether the user goes on. */
export async function authPopupMixin(): Promise<boolean> {
  if (!Capacitor.isNativePlatform() || localStorage.getItem(explained)) return true
  if (!(await confirmed('扫码和拍照需要使用相机，请在接下来的提示中允许', '使用相机', '知道了'))) return false
  localStorage.setItem(explained, '1')
  return true
}
