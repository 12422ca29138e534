import { ref } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { toast } from '@/platform/feedback'
import { useAsk, useTimers } from '@/platform/screen'
import { relaunch } from '@/platform/stack'

/** Holds the bill of a checkout and returns to the home screen. */
export function holdOrderMixin() {
  const ask = useAsk()
  const { after } = useTimers()
  /** From the tap until a refusal: a bill is held once. */
  const holding = ref(false)

  async function orderquest(order: Record<string, unknown>) {
    if (holding.value) return
    holding.value = true
    const { code, msg } = await ask(ApiCatalogue.stashcreate(order))
    if (code >= 0) {
      toast('挂单成功', 1500)
      after(1500, () => relaunch('/pages/tabbar/home/index'))
      return
    }
    holding.value = false
    toast(msg, 2000)
  }
  return { holding, orderquest }
}
