import { reactive } from 'vue'
import type { CallOptions, Reply } from '@/api/http'
import { useOpenForm } from '@/api/openForm'
import { getListLoadingTime, loadFailed } from '@/components/lists/useList'
import { toast } from '@/platform/feedback'
import { thisScreen, useAsk, useBackAfter, useTimers } from '@/platform/screen'
import { back, screens } from '@/platform/stack'

type Sent<Data> = Promise<Reply<Data>> | ((options: CallOptions) => Promise<Reply<Data>>)

/**
 * The way of a record through its form: loaded, changed, sent, and back to where the user came from.
 * `RecordForm` and `PopupForm` let nobody save before it has loaded, or again before the reply.
 */
export function useRecordForm() {
  const ask = useAsk()
  const screen = thisScreen()
  const backAfter = useBackAfter()
  const { after, stop } = useTimers()
  const state = reactive({
    /** Whether the fields can be changed and saved now. */
    open: true,
    /** Nothing is known of the record yet. */
    waiting: false,
    /** The record is long in coming. */
    loading: false,
    /** Why it did not come; `again` asks for it once more. */
    failed: '',
    again: () => {},
    /** It is being sent. */
    busy: false,
  })
  let latest = 0
  let known = false

  /** Fills the fields with what the service holds. While that fails, the user can only try again or leave. */
  async function load<Data>(question: () => Promise<Reply<Data>>, fill: (data: Data) => void) {
    const asked = ++latest
    state.again = () => void load(question, fill)
    state.open = false
    state.failed = ''
    state.waiting = !known
    const slow = after(getListLoadingTime, () => (state.loading = true))
    const { code, msg, data } = await ask(question())
    stop(slow)
    if (asked !== latest) return
    state.loading = state.waiting = false
    if (code < 0) {
      state.failed = msg || loadFailed
      return
    }
    state.open = true
    // It may go on to load more.
    fill(data)
    known ||= state.open
  }

  // It had been saved when the user left.
  const opened = useOpenForm<unknown>({ booked: () => (reloadBeneath(), leave()) })

  /**
   * Sends the record; the answer is whether that worked. The user reads `done`, or what the service says.
   * What adds something is posted with the form's key, so that it is added once; a deletion or a switch is the call itself.
   *
   *   form.send(options => ApiCatalogue.jobpost(job, options))
   *   form.send(ApiCatalogue.jobdel({ id }), '删除成功')
   */
  const send = async (saved: Sent<unknown>, done?: string) => !!(await answer(saved, done))

  /** The same for those who go on with what the service answers. */
  async function answer<Data>(saved: Sent<Data>, done?: string): Promise<{ data: Data } | undefined> {
    state.busy = true
    const { code, msg, data } = await (typeof saved === 'function' ? opened.post(saved) : opened.hold(saved))
    state.busy = false
    toast(code < 0 ? msg : (done ?? msg))
    if (code >= 0) return { data }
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

  return Object.assign(state, { load, send, answer, reloadBeneath, leave })
}

export type RecordForm = ReturnType<typeof useRecordForm>

/** Copies into a form the fields that it has; what the record lacks is empty. */
export function takeOver(fields: object, record: object) {
  for (const name of Object.keys(fields)) Object.assign(fields, { [name]: (record as Record<string, unknown>)[name] ?? '' })
}
