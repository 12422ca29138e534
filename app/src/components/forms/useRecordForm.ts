import type { Reply } from '@/api/http'
import { toast } from '@/platform/feedback'
import { thisScreen, useAsk, useBackAfter } from '@/platform/screen'
import { back, screens } from '@/platform/stack'
import { useLoading } from './useLoaded'

/**
 * The way of a record through its form: loaded, changed, sent, and back to where the user came from.
 * `RecordForm` and `PopupForm` let nobody save before it has loaded, or again before the reply.
 */
export function useRecordForm() {
  const ask = useAsk()
  const screen = thisScreen()
  const backAfter = useBackAfter()
  const loading = useLoading()
  const state = Object.assign(loading.state, {
    /** Whether the fields can be changed and saved now. */
    open: true,
    /** It is being sent. */
    busy: false,
  })

  /** Fills the fields with what the service holds. While that fails, the user can only try again or leave. */
  function load<Data>(question: () => Promise<Reply<Data>>, fill: (data: Data) => void) {
    state.open = false
    return loading.load(question, data => {
      state.open = true
      fill(data)
    })
  }

  /** Sends the record; the answer is whether that worked. The user reads `done`, or what the service says. */
  async function send(call: Promise<Reply<unknown>>, done?: string): Promise<boolean> {
    state.busy = true
    const { code, msg } = await ask(call)
    state.busy = false
    toast(code < 0 ? msg : (done ?? msg))
    return code >= 0
  }

  /** Lets the list on a screen beneath load again; a screen without one is left alone. */
  function reloadBeneath(steps = 1) {
    const beneath = screens[screens.indexOf(screen) - steps]?.state as { load?(page: { page: number; limit: number }): void } | undefined
    beneath?.load?.({ page: 1, limit: 30 })
  }

  /** Goes back, later if there is a message to read. */
  function leave(ms = 0, steps = 1) {
    state.open = false
    if (ms) backAfter(ms, steps)
    else back(steps)
  }

  return Object.assign(state, { load, send, reloadBeneath, leave })
}

export type RecordForm = ReturnType<typeof useRecordForm>

/** Copies into a form the fields that it has; what the record lacks is empty. */
export function takeOver(fields: object, record: object) {
  for (const name of Object.keys(fields)) Object.assign(fields, { [name]: (record as Record<string, unknown>)[name] ?? '' })
}
