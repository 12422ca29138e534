import type { ApiResponse } from '@velmora/contract/wire'
import { ref } from 'vue'
import { toast } from '@/platform/feedback'
import { useAsk, useTimers, type Reply } from '@/platform/screen'

/** Asks what a bill costs by now. Only the newest question counts, and whoever is about to pay waits for its answer. */
export function usePricing() {
  const ask = useAsk()
  const { after } = useTimers()
  const newest = ref<symbol>()

  async function price<T>(question: () => Promise<Reply<T>>): Promise<ApiResponse<T>> {
    const mine = (newest.value = Symbol())
    const reply = await ask.patiently(question, () => newest.value === mine)
    newest.value = undefined
    return reply
  }

  /** For `useCollect`. Without a network, nobody waits for long. */
  async function prepare(): Promise<boolean> {
    for (let tries = 0; newest.value && tries < 50; tries++) await new Promise<void>(resolve => after(100, resolve))
    if (newest.value) toast('网速慢请稍候~')
    return !newest.value
  }

  /** The price has come from elsewhere. */
  const stopWaiting = () => void (newest.value = undefined)

  return { price, prepare, stopWaiting }
}
