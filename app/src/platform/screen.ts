// What a screen's code works with: its state on the stack, the screens beneath, and everything that ends with it.
import { isLost, type ApiResponse } from '@velmora/contract/wire'
import { inject, onBeforeMount, onUnmounted, provide, reactive, ref, type InjectionKey, type Reactive, type Ref } from 'vue'
import { pending, toast } from './feedback'
import type { PagePath } from './pages'
import { open, screens, topScreen, back, type Params, type Screen } from './stack'

/** A completed call, or false when the sign-in has expired and the app is on its way to the sign-in screen. */
export type Reply<T> = { data: ApiResponse<T> } | false

const key: InjectionKey<Screen> = Symbol('screen')

export const provideScreen = (screen: Screen) => provide(key, screen)

/** The screen that a component stands on. */
export function thisScreen(): Screen {
  const screen = inject(key)
  if (!screen) throw new Error('only a component on a screen can ask for it')
  return screen
}

/** What the screen was opened with. */
export function useQuery<T extends Params>(): Partial<T> {
  return thisScreen().query as Partial<T>
}

/** Marks the state records of screens. A copy of one, or an object that merely has its fields, is none. */
export declare class OnStack {
  protected readonly onStack: true
}

declare module '@vue/reactivity' {
  /** A block may hold the record that it stands on: that is reactive already. */
  interface RefUnwrapBailTypes {
    onStack: OnStack
  }
}

/** The screen's state record. Screens above find it here, with the methods that they may call. */
export function useScreen<State extends object>(state: State) {
  const record = reactive(state)
  thisScreen().state = record
  return record as Reactive<State> & OnStack
}

/** Adds to the state record what a block of the screen lets screens above call or fill in. `record` is that record, where its other fields matter too. */
export function offer<Members extends object, Known extends object = object>(
  members: Members,
  record: Known = (thisScreen().state ??= reactive({})) as Known,
) {
  return Object.assign(record, members) as Known & Reactive<Members> & OnStack
}

/** Which fields a picker fills in on the screen beneath: each picker adds its line beside its code. */
export interface Pickers {}

/** A state record that has one of these fields at least, and each with the right type. */
type Host<Fields> = OnStack & Partial<Fields> & { [Field in keyof Fields]: Record<Field, Fields[Field] | undefined> }[keyof Fields]

/** Opens a picker for the screen whose state record has what it fills in. */
export function pick<Path extends keyof Pickers & PagePath>(_host: Host<Pickers[Path]>, path: Path, params: Params = {}) {
  open(path, params)
}

/** The state record of a screen beneath, to fill in. A field may be lacking, so what it holds is tested before it is called. */
export function screenBeneath<Path extends keyof Pickers>(steps = 1, from: Screen = thisScreen()): Partial<Pickers[Path]> {
  return (screens[screens.indexOf(from) - steps]?.state ?? {}) as Partial<Pickers[Path]>
}

/** Runs each time the screen comes to the front, and at first before it is drawn: what it asks is answered meanwhile. */
export function onShow(run: () => void) {
  const screen = thisScreen()
  screen.onShow.add(run)
  onBeforeMount(() => topScreen() === screen && run())
  onUnmounted(() => screen.onShow.delete(run))
}

export function onHide(run: () => void) {
  const screen = thisScreen()
  screen.onHide.add(run)
  onUnmounted(() => screen.onHide.delete(run))
}

/** Resolves once all changes so far are on the screen: what takes longer to draw waits for it. */
export const painted = () => new Promise<unknown>(seen => requestAnimationFrame(() => setTimeout(seen)))

/**
 * Waits for a call's reply on behalf of this screen.
 * What follows never runs once the screen has closed or the sign-in has ended.
 *
 *   const { code, msg, data } = await ask(ApiCatalogue.jobpost(job))
 *   const data = await ask.data(ApiCatalogue.jobinfo({ id }))
 *   if (!data) return
 *   if (!(await ask.done(ApiCatalogue.jobdel({ id })))) return
 *   const { code, data } = await ask.patiently(() => ApiCatalogue.staff())
 */
export function useAsk() {
  let open = true
  onUnmounted(() => (open = false))
  const { after } = useTimers()
  const ask = <T>(call: Promise<Reply<T>>): Promise<ApiResponse<T>> =>
    new Promise(resolve => void call.then(reply => open && reply && resolve(reply.data)))
  return Object.assign(ask, {
    /** The data; after a failure, which is shown, undefined. */
    async data<T>(call: Promise<Reply<T>>): Promise<T | undefined> {
      const { code, msg, data } = await ask(call)
      if (code >= 0) return data
      toast(msg)
    },
    /** Whether it was done; a failure is shown. */
    async done(call: Promise<Reply<unknown>>): Promise<boolean> {
      const { code, msg } = await ask(call)
      if (code < 0) toast(msg)
      return code >= 0
    },
    /** Asks again each second while no proper answer comes. What follows never runs once the answer is not `wanted` any more. */
    patiently: <T>(question: () => Promise<Reply<T>>, wanted = () => true): Promise<ApiResponse<T>> =>
      new Promise(resolve => {
        const next = async () => {
          const reply = await ask(question())
          if (!wanted()) return
          if (isLost(reply.code)) after(1000, () => wanted() && void next())
          else resolve(reply)
        }
        void next()
      }),
  })
}

/** Timers that end with the screen. */
export function useTimers() {
  const running = new Set<ReturnType<typeof setTimeout>>()
  onUnmounted(() => running.forEach(clearTimeout))
  const stop = (timer?: ReturnType<typeof setTimeout>) => {
    if (timer === undefined) return
    clearTimeout(timer)
    running.delete(timer)
  }
  const after = (ms: number, run: () => void) => {
    const timer = setTimeout(() => {
      running.delete(timer)
      run()
    }, ms)
    running.add(timer)
    return timer
  }
  const every = (ms: number, run: () => void) => {
    const timer = setInterval(run, ms)
    running.add(timer)
    return timer
  }
  return { after, every, stop }
}

/** Goes back after a while, so that a message can be read. It waits while another screen covers this one. */
export function useBackAfter() {
  const screen = thisScreen()
  const { after } = useTimers()
  return (ms: number, steps = 1) =>
    after(ms, () => {
      if (topScreen() === screen) return back(steps)
      const goes = () => {
        screen.onShow.delete(goes)
        back(steps)
      }
      screen.onShow.add(goes)
    })
}

/** Lets an action run once at a time: a second tap before the end does nothing. A line under the header moves while it waits for the network. */
export function useBusy(): {
  busy: Ref<boolean>
  once: <A extends unknown[]>(run: (...args: A) => Promise<unknown>) => (...args: A) => Promise<void>
} {
  const busy = ref(false)
  onUnmounted(() => pending.actions.delete(busy))
  return {
    busy,
    once:
      run =>
      async (...args) => {
        if (busy.value) return
        busy.value = true
        pending.actions.add(busy)
        try {
          await run(...args)
        } finally {
          busy.value = false
          pending.actions.delete(busy)
        }
      },
  }
}
