import { ApiResultCode, type Money } from '@velmora/contract/wire'
import { onUnmounted, type Ref } from 'vue'
import { ScanPayApi } from '@/api/catalogue'
import { toast } from '@/platform/feedback'
import { scanCode } from '@/platform/scanner'
import { useAsk, useTimers } from '@/platform/screen'

/**
 * Charges the code on the customer's phone and waits until he has paid.
 * Put `cancel` on the pop-up's `close`: whoever closes it, or the screen, gives the charge up, and the service ends what nobody waits for.
 */
export function useScanToCollect(collectionPayRef: Ref<{ open(): void; close(): void } | null>) {
  const ask = useAsk()
  const { after } = useTimers()
  /** The charge that is waited for. */
  let current: symbol | undefined
  const cancel = () => void (current = undefined)
  onUnmounted(cancel)

  /** Whether the money has come: then the bill must be settled. */
  async function collect(tradeAmt: Money): Promise<boolean> {
    if (current) return false
    const mine = (current = Symbol())
    const waits = () => current === mine
    const authCode = await scanCode()
    if (authCode) collectionPayRef.value?.open()
    const failure = authCode ? await payment(authCode, tradeAmt, waits) : ''
    if (!waits()) return false
    if (authCode) collectionPayRef.value?.close()
    cancel()
    toast(failure)
    return !!authCode && !failure
  }

  /** Ends with the payment, with the text of its failure, or when nobody waits any more. */
  async function payment(authCode: string, tradeAmt: Money, waits: () => boolean): Promise<string> {
    const { code, msg, data } = await ask(ScanPayApi.paymentScanPay({ authCode, tradeAmt }))
    if (code !== ApiResultCode.ok) return msg
    const pause = () => new Promise<void>(resolve => after(1000, resolve))
    for (await pause(); waits(); await pause()) {
      const status = await ask(ScanPayApi.paymentStatus({ id: data.id }))
      // A lost reply says nothing of the payment.
      if (status.code === ApiResultCode.transport) continue
      if (status.code !== ApiResultCode.ok) return '支付失败，请重新尝试'
      if (status.data.payment_status === 1) break
    }
    return ''
  }

  return { collect, cancel }
}
