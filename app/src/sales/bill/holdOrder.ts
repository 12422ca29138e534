import { ref } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { toast } from '@/platform/feedback'
import { thisScreen, useAsk, useTimers } from '@/platform/screen'
import { relaunch } from '@/platform/stack'

/** Holds the bill of a checkout and returns to the home screen. */
export function holdOrderMixin() {
  const screen = thisScreen()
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
      const leave = () => void relaunch('/pages/tabbar/home/index')
      // There is no way back to the cart that has been put aside.
      screen.mayLeave = async () => (leave(), false)
      return void after(1500, leave)
    }
    holding.value = false
    toast(msg, 2000)
  }
  return { holding, orderquest }
}
