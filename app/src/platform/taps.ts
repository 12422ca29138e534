import { onStackChange } from './stack'
import { dismiss, topPopup } from './topPopup'

/** The first tap acts; further ones on the same thing do nothing for two seconds, or as long as `ms` says. `on` says what was tapped, where there are several. */
export function spaced<A extends unknown[]>(run: (...args: A) => void, on: (...args: A) => unknown = () => 0, ms = 2000) {
  const last = new Map<unknown, number>()
  return (...args: A) => {
    const now = performance.now()
    if (now - (last.get(on(...args)) ?? -Infinity) < ms) return
    last.set(on(...args), now)
    run(...args)
  }
}

const guard = document.createElement('div')
guard.className = 'second-tap'
// A field that has come up to be typed or scanned into stays ready.
guard.onmousedown = event => event.preventDefault()
let last: PointerEvent | undefined
let timer = 0

/**
 * Whoever taps again in a hurry means what he has just seen: for so many ms, what comes to lie under his finger cannot be pressed.
 * Those who go back several screens mean it.
 */
export function guardSecondTap(ms = 400) {
  if (!last || (last.target as Element).closest?.('.back')) return
  guard.style.left = `${last.clientX - document.body.getBoundingClientRect().left}px`
  guard.style.top = `${last.clientY}px`
  document.body.append(guard)
  clearTimeout(timer)
  timer = window.setTimeout(() => guard.remove(), ms)
}

export function guardScreens() {
  let before: HTMLElement | undefined
  addEventListener(
    'pointerdown',
    tap => {
      const popup = topPopup()
      const again = last && tap.timeStamp - last.timeStamp < 700 && Math.hypot(tap.clientX - last.clientX, tap.clientY - last.clientY) < 24
      last = tap
      // It would choose something unread in a popup that has come up meanwhile, or close it.
      if (again && popup && popup !== before) guardSecondTap(700)
      before = popup
    },
    true,
  )
  onStackChange(() => guardSecondTap())
}

/** What a row has that acts as a whole, if it does: `v-bind="asButton(opens)"`. */
export const asButton = (acts: boolean) => (acts ? { role: 'button', tabindex: 0 } : {})

/** What is no button of the browser's own, yet taken for one. */
const madeButtons = ['button', 'tab', 'checkbox', 'radio', 'switch'].map(role => `[role=${role}]:not(button)`).join()

export function helpPressing() {
  addEventListener('keydown', event => {
    const { key, target } = event
    if (key === 'Escape' && !event.isComposing) dismiss(topPopup())
    // A row that opens something is one stop: nobody types in the field that it shows.
    if (key === 'Tab')
      for (const field of document.querySelectorAll<HTMLElement>('[role=button] :is(input, textarea)[readonly]')) field.tabIndex = -1
    if ((key !== 'Enter' && key !== ' ') || !(target as Element).matches?.(madeButtons)) return
    event.preventDefault()
    ;(target as HTMLElement).click()
  })
  // iPhones mark nothing as pressed while nobody listens.
  addEventListener('touchstart', () => {}, { passive: true })
}
