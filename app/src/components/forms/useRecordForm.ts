import type { CallOptions } from '@/api/http'
import { useOpenForm } from '@/api/openForm'
import { toast } from '@/platform/feedback'
import { thisScreen, useBackAfter, type Reply } from '@/platform/screen'
import { back, screens } from '@/platform/stack'
import { useLoading } from './useLoaded'

type Sent<Data> = Promise<Reply<Data>> | ((options: CallOptions) => Promise<Reply<Data>>)

/**
 * The way of a record through its form: loaded, changed, sent, and back to where the user came from.
 * `RecordForm` and `PopupForm` let nobody save before it has loaded, or again before the reply.
 * A pop-up says how it ends when its record turns out to have been saved, as it is closed after a lost reply.
 */
export function useRecordForm(booked?: () => void) {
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

  const opened = useOpenForm<unknown>({ booked: booked ?? (() => (reloadBeneath(), leave())) })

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

  return Object.assign(state, { load, send, answer, reloadBeneath, leave, mayLeave: opened.mayLeave })
}

export type RecordForm = ReturnType<typeof useRecordForm>

/** Copies into a form the fields that it has; what the record lacks is empty. */
export function fillFields(fields: object, record: object) {
  for (const name of Object.keys(fields)) Object.assign(fields, { [name]: (record as Record<string, unknown>)[name] ?? '' })
}
