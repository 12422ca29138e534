import { onUnmounted } from 'vue'
import { confirmed } from '@/platform/dialogs'
import { thisScreen } from '@/platform/screen'

/**
 * What takes long to put together, such as the goods of a delivery, is not lost by a tap: whoever goes back before it is saved is asked first,
 * and by the browser whoever closes or reloads the page.
 * Whoever hands it on calls what it answers, and leaves unasked.
 */
export function useUnfinished(work: string, unfinished: () => boolean) {
  const screen = thisScreen()
  const before = screen.mayLeave
  let finished = false
  screen.mayLeave = () => {
    const others = before?.() ?? true
    return others === true && !finished && unfinished() ? confirmed(`${work}还没有完成，确定离开？`, '提示', '离开') : others
  }
  const keepPage = (event: Event) => !finished && unfinished() && event.preventDefault()
  addEventListener('beforeunload', keepPage)
  onUnmounted(() => removeEventListener('beforeunload', keepPage))
  return () => void (finished = true)
}
