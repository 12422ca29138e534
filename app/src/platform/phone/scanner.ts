import { Capacitor } from '@capacitor/core'
import { askText } from '@/platform/dialogs'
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
