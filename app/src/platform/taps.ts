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
