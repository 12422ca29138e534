import { Capacitor } from '@capacitor/core'
import { confirmed } from '@/platform/dialogs'

const reasons = {
  camera: ['扫码和拍照需要使用相机，请在接下来的提示中允许', '使用相机'],
  location: ['设置打卡位置需要获取精确位置，请在接下来的提示中允许', '获取位置'],
} as const

/** Says once, before the phone asks, what it is needed for. The answer is whether the user goes on. */
export async function authPopupMixin(what: keyof typeof reasons = 'camera'): Promise<boolean> {
  const explained = `${what}-explained`
  if (!Capacitor.isNativePlatform() || localStorage.getItem(explained)) return true
  const [reason, title] = reasons[what]
  if (!(await confirmed(reason, title, '知道了'))) return false
  localStorage.setItem(explained, '1')
  return true
}
