/** What lies above the screens and wants an answer: the shade beneath it, or a poster, which closes by a tap as well. Messages have none. */
export function topPopup(): HTMLElement | undefined {
  // What is going already wants nothing any more.
  const shades = [...document.querySelectorAll<HTMLElement>('.van-overlay:not(.van-fade-leave-active), .poster')].filter(
    // Hidden ones stay in the page.
    shade => shade.getClientRects().length,
  )
  return shades.sort((a, b) => Number(a.style.zIndex) - Number(b.style.zIndex)).at(-1)
}

let lastDismissed: HTMLElement | undefined
let dismissedAt = 0

/** Says "no" to it, or "yes" where that is the only answer, or closes it as a tap beside it does. Whoever insists on one that must be answered leaves it with its screen. */
export function dismiss(shade: HTMLElement | undefined): boolean {
  if (!shade || (shade === lastDismissed && performance.now() - dismissedAt < 1500)) return false
  const popup = shade.nextElementSibling
  // A note that somebody is writing goes by its own button only, however often he tries.
  if ([...(popup?.querySelectorAll<HTMLTextAreaElement>('textarea:not([readonly])') ?? [])].some(({ value }) => value)) return true
  lastDismissed = shade
  dismissedAt = performance.now()
  const no = popup?.querySelector<HTMLElement>(
    '.van-dialog__cancel, .dialog footer [type=button], .van-dialog__confirm:only-child, .dialog footer [type=submit]:only-child',
  )
  ;(no ?? shade).click()
  return true
}
