// The screens that are open, the lowest first. All stay mounted, with their rows and scroll position; the last one is seen.
import { shallowReactive } from 'vue'
import { isPage, type PagePath } from './pages'

export type Params = Record<string, unknown>

export interface Screen {
  readonly id: number
  readonly path: PagePath
  /** What it was opened with: a copy of its own. */
  readonly query: Params
  /** Until that is known, only its title is seen. */
  coming?: Promise<unknown>
  /** What screens above may fill in and call: its state record. */
  state: object | undefined
  readonly onShow: Set<() => void>
  readonly onHide: Set<() => void>
  /** Asked before the screen is left with "back". */
  mayLeave?: () => true | Promise<boolean>
}

export const screens: Screen[] = shallowReactive([])

export const topScreen = () => screens.at(-1)

/** So that an edit that is given up changes nothing beneath. */
const copyOf = (params: Params) => JSON.parse(JSON.stringify(params)) as Params

let lastId = 0

function makeScreen(path: PagePath, params: Params): Screen {
  return { id: ++lastId, path, query: copyOf(params), state: undefined, onShow: new Set(), onHide: new Set() }
}

/** Called after every change of the stack. */
const watchers = new Set<() => void>()
export function onStackChange(run: () => void) {
  watchers.add(run)
}

const missing = new Set<(path: string) => void>()
/** Called when a screen is wanted that does not exist. */
export function onPageNotFound(run: (path: string) => void) {
  missing.add(run)
}

/** Closes all but the first screens, `keep` of them, and opens the next one. */
function change(keep: number, next?: Screen) {
  const before = topScreen()
  screens.splice(keep, screens.length - keep, ...(next ? [next] : []))
  const now = topScreen()
  if (before && before !== now && screens.includes(before)) for (const run of before.onHide) run()
  // A new screen announces itself when it is ready.
  if (now && now !== before && now !== next) for (const run of now.onShow) run()
  for (const run of watchers) run()
}

/** Where a path written in a text leads, seen from the screen that holds the text. */
export function resolvePath(path: string, from = topScreen()?.path ?? '/'): string {
  return new URL(path, `http://app${from}`).pathname
}

function enter(path: string, params: Params, keep: () => number): boolean {
  if (!isPage(path)) {
    for (const run of missing) run(path)
    return false
  }
  change(keep(), makeScreen(path, params))
  return true
}

export function open(path: PagePath, params: Params = {}): boolean {
  return enter(path, params, () => screens.length)
}

/**
 * Opens a screen whose query has to be asked for first: its title shows at once, and the rest follows. Where nothing comes, it closes
 * again. Answers whether it is there.
 */
export async function openWhen(path: PagePath, query: Promise<Params | undefined>): Promise<boolean> {
  open(path)
  const screen = topScreen()!
  const filled = query.then(params => params && Object.assign(screen.query, copyOf(params)))
  screen.coming = filled
  const found = await filled.catch(() => undefined)
  const place = screens.indexOf(screen)
  if (!found && place > 0) change(place)
  return !!found && place >= 0
}

export function replace(path: PagePath, params: Params = {}): boolean {
  return enter(path, params, () => Math.max(screens.length - 1, 0))
}

/** Closes everything and begins anew with this screen. */
export function relaunch(path: PagePath, params: Params = {}): boolean {
  return enter(path, params, () => 0)
}

/** Opens what a text names: a path, relative to the current screen's folder unless it begins with "/", and its query. */
export function openLink(link: string): boolean {
  const [path = '', query = ''] = link.split(/\?(.*)/s)
  return enter(resolvePath(path), Object.fromEntries(new URLSearchParams(query)), () => screens.length)
}

/** Goes back, at most to the first screen. */
export function back(steps = 1) {
  if (screens.length < 2) return
  const screen = topScreen()!
  const go = () => change(Math.max(screens.length - steps, 1))
  const may = screen.mayLeave?.() ?? true
  if (may === true) go()
  else void may.then(may => may && topScreen() === screen && go())
}

/** How many screens down the nearest screen of a path lies; 0 is the current one, -1 none. */
export function depthOf(path: PagePath): number {
  const index = screens.map(screen => screen.path).lastIndexOf(path)
  return index < 0 ? -1 : screens.length - 1 - index
}
