import type { Component } from 'vue'
import type { PagePath } from './pages'

const files = import.meta.glob<{ default: Component }>('../pages/**/*.vue')

/** The file of a screen, unless it has none yet. */
export const pageFile = (path: PagePath) => files[`..${path}.vue`]?.()

const whenIdle: (run: () => void) => void = globalThis.requestIdleCallback ?? (run => setTimeout(run, 300))

/** Fetches screens that may be wanted next while there is nothing else to do, so that a tap opens them at once. */
export function fetchAhead(paths: PagePath[]) {
  const [next, ...others] = paths
  if (next)
    whenIdle(
      () =>
        void Promise.resolve(pageFile(next))
          .catch(() => {})
          .then(() => fetchAhead(others)),
    )
}
