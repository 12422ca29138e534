import { shallowReactive, shallowRef } from 'vue'
import type { Failure } from '@/components/lists/LoadFailed.vue'
import { getListLoadingTime } from '@/components/lists/useList'
import { onShow, useAsk, useTimers, type Reply } from '@/platform/screen'

/** How it stands with what a screen loads. */
export function useLoading() {
  const ask = useAsk()
  const { after, stop } = useTimers()
  const state = shallowReactive({
    /** Nothing is known yet. */
    waiting: false,
    /** Loading takes long. */
    loading: false,
    /** Why it did not come; `again` asks for it once more. */
    failed: undefined as Failure | undefined,
    again: () => {},
  })
  let latest = 0
  let loadedOnce = false
  let slow: ReturnType<typeof after> | undefined

  async function load<Data>(question: () => Promise<Reply<Data>>, fill: (data: Data) => void) {
    const request = ++latest
    state.again = () => void load(question, fill)
    state.failed = undefined
    state.waiting = !loadedOnce
    stop(slow)
    slow = after(getListLoadingTime, () => (state.loading = true))
    const reply = await ask(question())
    if (request !== latest) return
    stop(slow)
    state.loading = state.waiting = false
    if (reply.code < 0) {
      state.failed = reply
      return
    }
    fill(reply.data)
    // It may have gone on to load more.
    loadedOnce ||= request === latest
  }
  return { state, load }
}

export type Loading = ReturnType<typeof useLoading>['state']

/**
 * What a screen shows and nobody changes there. With `onShow` it is asked for anew each time the screen comes to the front.
 *
 *   const { data: notice, form } = useLoaded(() => ApiCatalogue.noticenewsinfo({ id }))
 *
 *   <RecordForm title="公告内容" :form="form"><p v-if="notice">{{ notice.info.title }}</p></RecordForm>
 */
export function useLoaded<Data>(question: () => Promise<Reply<Data>>, options: { onShow?: true } = {}) {
  const { state: form, load } = useLoading()
  const data = shallowRef<Data>()
  const ask = () => void load(question, found => (data.value = found))
  if (options.onShow) onShow(ask)
  else ask()
  return { data, form }
}
