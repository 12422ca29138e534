// What iPhones do otherwise than other phones.

/** An iPad calls itself a Mac. */
export function isIPhone(): boolean {
  const { userAgent, maxTouchPoints } = navigator
  return /iP(hone|ad|od)/.test(userAgent) || (/Mac/.test(userAgent) && maxTouchPoints > 1)
}

/** Fits the page to an iPhone's keyboard, which lies over it. */
export function fitIPhone() {
  // Else a tap on a field with small letters enlarges the page for good. Fingers can still zoom.
  document.querySelector<HTMLMetaElement>('meta[name=viewport]')!.content += ', maximum-scale=1'
  const seen = visualViewport!
  const fit = () => {
    // Zoomed in, a part of the same height is seen.
    const height = `${Math.round(seen.height * seen.scale)}px`
    if (height !== document.body.style.height) {
      document.body.style.height = height
      document.activeElement?.scrollIntoView({ block: 'nearest' })
    }
    // The phone has pushed the whole page up to show the field.
    if (seen.scale === 1) scrollTo(0, 0)
  }
  seen.addEventListener('resize', fit)
  seen.addEventListener('scroll', fit)
}
