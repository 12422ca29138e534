import { defineAsyncComponent, type Component } from 'vue'
import type { PagePath } from './pages'

type Load = () => Promise<{ default: Component }>

/** Where everybody begins. */
const first: Partial<Record<PagePath, Load>> = {
  '/pages/login/login': () => import('../pages/login/login.vue'),
  '/pages/tabbar/home/index': () => import('../pages/tabbar/home/index.vue'),
}
const others = async () => (await import('./otherPages')).otherPages

const loadedPages = new Map<PagePath, Component>()

/** The component of a screen, unless it has none yet. */
export async function pageOf(path: PagePath): Promise<Component | undefined> {
  // Importing takes its time even when it is on the phone.
  if (loadedPages.has(path)) return loadedPages.get(path)
  const load = first[path] ?? (await others())[`..${path}.vue`]
  const page = (await load?.())?.default
  if (page) loadedPages.set(path, page)
  return page
}

const whenIdle: (run: () => void) => void = globalThis.requestIdleCallback ?? (run => setTimeout(run, 300))
const idle = () => new Promise<void>(whenIdle)

let all = false

/** Fetches screens while there is nothing else to do, so that a tap opens them at once: these, and then one by one all others. */
export async function fetchAhead(paths: PagePath[]) {
  try {
    await idle()
    await Promise.all(paths.map(pageOf))
    // Somebody may pay for what he loads.
    const { connection } = navigator as { connection?: { saveData?: boolean } }
    if (all || connection?.saveData) return
    all = true
    for (const load of Object.values(await others())) {
      await idle()
      await load()
    }
  } catch {
    // Without a network, or after an update of the service, the rest would fail as well.
  }
}

/** A part of a screen that is not seen at first: it is fetched in the same way. */
export function later(load: Load) {
  void idle()
    .then(load)
    .catch(() => {})
  return defineAsyncComponent(load)
}
