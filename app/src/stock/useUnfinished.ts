import { confirmed } from '@/platform/dialogs'
import { thisScreen } from '@/platform/screen'

/** Gathering goods takes long: whoever goes back before they have been handed on is asked first. */
export function useUnfinished(work: string, unfinished: () => boolean) {
  const screen = thisScreen()
  const before = screen.mayLeave
  screen.mayLeave = () => {
    const others = before?.() ?? true
    return others === true && unfinished() ? confirmed(`${work}还没有完成，确定离开？`, '提示', '离开') : others
  }
}
