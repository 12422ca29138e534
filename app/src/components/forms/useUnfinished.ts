import { confirmed } from '@/platform/dialogs'
import { thisScreen } from '@/platform/screen'

/**
 * What takes long to put together, such as the goods of a delivery, is not lost by a tap: whoever goes back before it is saved is asked first.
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
  return () => void (finished = true)
}
