/** The first tap acts; further ones within this time do nothing. */
export function spaced<A extends unknown[]>(run: (...args: A) => void, ms = 2000) {
  let last = -Infinity
  return (...args: A) => {
    const now = performance.now()
    if (now - last < ms) return
    last = now
    run(...args)
  }
}
