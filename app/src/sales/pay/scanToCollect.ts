import { ApiResultCode, type ApiResponse, type Id, type Money } from '@velmora/contract/wire'
import { onUnmounted, ref, type Ref } from 'vue'
import { ScanPayApi } from '@/api/catalogue'
import { toast } from '@/platform/feedback'
import { scanCode } from '@/platform/phone/scanner'
import { useAsk, useTimers, type Reply } from '@/platform/screen'

/**
 * Charges the code on the customer's phone and waits until he has paid.
 * Put `cancel` on the pop-up's `close`: whoever closes it, or the screen, gives the charge up, and the service ends what nobody waits for.
 */
export function useScanToCollect(collectionPayRef: Ref<{ open(): void; close(): void } | null>) {
  const ask = useAsk()
  const { after } = useTimers()
  const pause = () => new Promise<void>(resolve => after(1000, resolve))
  /** The run that is waited for. */
  let current: symbol | undefined
  /** The last charge. Its bill may have failed, and who gave it up too early may have been paid after all. */
  let charge: { id: Id; tradeAmt: Money } | undefined
  /** What the customer has paid. */
  const paid = ref<Money>()
  const cancel = () => void (current = undefined)
  onUnmounted(cancel)

  /** Whether the money has come: then the bill must be settled. Nobody is asked twice for the same bill. */
  async function collect(tradeAmt: Money): Promise<boolean> {
    if (current) return false
    const mine = (current = Symbol())
    const waits = () => current === mine
    const failure = (await paidBefore(tradeAmt)) ?? (await chargeAndWait(tradeAmt, waits))
    if (!waits()) {
      // He paid while it was given up.
      if (failure === '' && !current) paid.value = tradeAmt
      return false
    }
    collectionPayRef.value?.close()
    cancel()
    if (failure === '') paid.value = tradeAmt
    else if (failure) toast(failure)
    return failure === ''
  }

  /** Nothing when the last charge does not pay this amount, or no longer. */
  async function paidBefore(tradeAmt: Money): Promise<string | undefined> {
    if (charge?.tradeAmt !== tradeAmt) return
    const { code, msg, data } = await ask(ScanPayApi.paymentStatus({ id: charge.id }))
    if (code === ApiResultCode.transport) return msg
    if (code === ApiResultCode.ok && data.payment_status === 1) return ''
    charge = paid.value = undefined
  }

  /** Ends with the payment, with the text of its failure, or when nobody waits any more. Nothing when there was no code. */
  async function chargeAndWait(tradeAmt: Money, waits: () => boolean): Promise<string | undefined> {
    const authCode = await scanCode()
    if (!authCode) return
    collectionPayRef.value?.open()
    const begun = await answer(() => ScanPayApi.paymentScanPay({ authCode, tradeAmt }), waits)
    if (begun.code !== ApiResultCode.ok) return begun.msg
    const { id } = (charge = { id: begun.data.id, tradeAmt })
    for (await pause(); waits(); await pause()) {
      const { code, msg, data } = await answer(() => ScanPayApi.paymentStatus({ id }), waits)
      if (code !== ApiResultCode.ok) return msg || '支付失败，请重新尝试'
      if (data.payment_status === 1) return ''
    }
  }

  /** A lost reply says nothing of the payment. */
  async function answer<T>(question: () => Promise<Reply<T>>, waits: () => boolean): Promise<ApiResponse<T>> {
    for (;;) {
      const reply = await ask(question())
      if (reply.code !== ApiResultCode.transport || !waits()) return reply
      await pause()
    }
  }

  return {
    collect,
    cancel,
    paid,
    /** Which charge brought the money. */
    charge: () => charge?.id,
    /** The bill is booked: the next one has a charge of its own. */
    forget: () => void (charge = paid.value = undefined),
  }
}

export type ScanToCollect = ReturnType<typeof useScanToCollect>
