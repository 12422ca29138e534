import { Capacitor } from '@capacitor/core'
import { confirmed } from './dialogs'

const explained = 'camera-explained'

/** Says once, before the phone asks, what the camera is for. */
export function authPopupMixin(screen: { Sweep?: () => unknown; ScanCode?: () => unknown }) {
  const allowed = async (act?: () => unknown) => {
    if (Capacitor.isNativePlatform() && !localStorage.getItem(explained)) {
      if (!(await confirmed('扫码和拍照需要使用相机，请在接下来的提示中允许', '使用相机', '知道了'))) return
      localStorage.setItem(explained, '1')
    }
    await act?.()
  }
  return { openAuth: () => allowed(screen.Sweep), openAuthTo: () => allowed(screen.ScanCode) }
}
