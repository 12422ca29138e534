import { Capacitor } from '@capacitor/core'
import { onUnmounted } from 'vue'
import { askText } from '@/platform/dialogs'
import { thisScreen } from '@/platform/screen'
import { topScreen } from '@/platform/stack'
import { topPopup } from '@/platform/topPopup'
import { isFigure } from '@/platform/typing'
import { authPopupMixin } from './authPopup'

/** Whether there is a camera that reads codes: a browser has none. */
export const canScan = () => Capacitor.isNativePlatform()

/** Reads a code with the camera, or from the keyboard in a browser. Without a code the answer is empty. */
export async function scanCode(what: 'any' | 'qr' = 'any'): Promise<string> {
  if (!canScan()) return (await askText('扫码', '请扫描或输入条码')).trim()
  if (!(await authPopupMixin())) return ''
  // Large, and of no use to a browser.
  const { CapacitorBarcodeScanner, CapacitorBarcodeScannerTypeHint: Hint } = await import('@capacitor/barcode-scanner')
  const { ScanResult } = await CapacitorBarcodeScanner.scanBarcode({ hint: what === 'qr' ? Hint.QR_CODE : Hint.ALL }).catch(() => ({
    ScanResult: '',
  }))
  return ScanResult.trim()
}

/** Answers with the code once its Enter is pressed: a scanner that stands for a keyboard types faster than people do. */
function codeReader(begins?: (press: KeyboardEvent) => void) {
  let code = ''
  let last = 0
  return (press: KeyboardEvent): string => {
    const { key, timeStamp } = press
    if (timeStamp - last > 50) {
      code = ''
      begins?.(press)
    }
    // Those that keep codes send one right after the other.
    last = key === 'Enter' ? 0 : timeStamp
    if (key.length === 1) code += key
    return key === 'Enter' && code.length >= 4 ? code : ''
  }
}

/** For the `keydown` of a form: what is scanned into it does not save it half filled in. */
export function keepOpen() {
  const read = codeReader()
  return (press: KeyboardEvent) => {
    if (read(press) && !(press.target instanceof HTMLTextAreaElement)) press.preventDefault()
  }
}

/**
 * Runs with each code from a scanner that stands for a keyboard: it types faster than people do, and ends with Enter. The code becomes no
 * figure, and presses no button that has the focus. Fields for texts take it as it is, and so does every field while it is not `wanted`.
 */
export function onScan(run: (code: string) => void, wanted = () => true) {
  const screen = thisScreen()
  /** What stood in the field before. */
  let before = ''
  const read = codeReader(({ target }) => (before = (target as HTMLInputElement).value))

  function hear(event: KeyboardEvent) {
    const field = event.target as HTMLElement
    const code = read(event)
    if (!code || topScreen() !== screen || !wanted()) return
    if (isFigure(field)) {
      field.value = before
      field.dispatchEvent(new Event('input', { bubbles: true }))
    } else if (field.matches('input, textarea')) return
    event.preventDefault()
    event.stopPropagation()
    // A question wants its answer first. What is scanned over an open cart is in it at once.
    const popup = topPopup()?.nextElementSibling
    if (!popup || popup.matches('.van-popup--bottom')) run(code)
  }
  document.addEventListener('keydown', hear, true)
  onUnmounted(() => document.removeEventListener('keydown', hear, true))
}
