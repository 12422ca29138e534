import { ApiResultCode, isLost, type ApiResponse, type PagedList, type WholeList } from '@velmora/contract/wire'
import { onBeforeMount, reactive, ReactiveEffect, ref, shallowRef, type ComponentPublicInstance, type Ref } from 'vue'
import { toast } from '@/platform/feedback'
import { onShow, useAsk, useTimers, type Reply } from '@/platform/screen'
import type { Failure } from './LoadFailed.vue'
import type { ListOption } from './scrollList.vue'

/** How long a list waits for a reply before it shows that it loads. */
export const getListLoadingTime = 500

interface Page {
  page: number
  limit: number
}

type Rows<Row> = PagedList<Row> | Pick<PagedList<Row>, 'list'> | WholeList<Row>

interface Options<Data, Row> extends ListOption {
  /** Where the rows are, for replies that hold them elsewhere than in `list` or `all`. */
  rows?: (data: Data) => Rows<Row>
  /** After which failures the same page is asked for again. */
  retry?: 'always' | 'transport' | 'never'
  success?: (reply: ApiResponse) => boolean
  /** Called with each page's reply, for figures that come beside the rows. */
  loaded?: (data: Data, page: number) => void
  /** Asks anew each time the screen comes to the front. */
  onShow?: true
}

interface ScrollList extends ComponentPublicInstance {
  loadSuccess(done: { list: unknown[]; total: number; current_page: number }): void
  loadFailed(reply: Failure): void
  scrollTop: number
  getnoMore(): void
  getnoEmpty(): void
}

/**
 * The rows of a `scroll-list`: bind `list.bind` to it and draw `list.rows`.
 * A reply to an older question never joins the rows of a newer one.
 */
export function useList<Row, Data = Rows<Row>>(question: (page: Page) => Promise<Reply<Data>>, options: Options<Data, Row> = {}) {
  const {
    rows: getRows = data => data as Rows<Row>,
    retry = 'always',
    success = reply => reply.code >= 0,
    loaded,
    onShow: fresh,
    ...option
  } = options
  const ask = useAsk()
  const timers = useTimers()
  const rows = ref([]) as Ref<Row[]>
  const total = ref(0)
  const data = shallowRef<Data>()
  const data_loading = ref(false)
  const list = shallowRef<ScrollList>()
  let latest = 0
  let again: ReturnType<typeof setTimeout> | undefined
  let slow: ReturnType<typeof setTimeout> | undefined

  let sent: Page
  /** Knows whether anything that the question reads has changed since it was asked. */
  const asking = new ReactiveEffect(() => question(sent))
  asking.scheduler = () => {}
  /** Whether other rows are wanted than those shown, after a search, a filter or a tab. Else the list keeps its place. */
  let otherRows = false
  /** Those that are seen are not wanted any more, or other ones have only just come: a hasty tap would open what nobody meant. */
  const changing = ref(false)
  let calm: ReturnType<typeof setTimeout> | undefined

  function clear() {
    rows.value = []
    data.value = undefined
  }

  /** The old rows stay until the reply comes, unless others are wanted and it takes long. A hint that there were none goes at once then. */
  function startOver() {
    list.value?.getnoMore()
    if (otherRows) list.value?.getnoEmpty()
    timers.stop(slow)
    if (data_loading.value) wait()
    else slow = timers.after(getListLoadingTime, wait)
  }

  function wait() {
    if (otherRows) clear()
    data_loading.value = true
  }

  function stopLoading() {
    timers.stop(slow)
    data_loading.value = false
  }

  async function load(page: Page, failures = 0) {
    const request = ++latest
    timers.stop(again)
    sent = page
    if (page.page === 1) {
      otherRows ||= asking.dirty
      if (otherRows && rows.value.length) {
        timers.stop(calm)
        changing.value = true
      }
      if (!failures) startOver()
      // As many rows as stand.
      const pages = Math.min(Math.ceil(rows.value.length / page.limit), 10)
      if (!otherRows && pages > 1) sent = { page: 1, limit: page.limit * pages }
    }
    const reply = await ask(asking.run())
    if (request !== latest) return

    const good = success(reply)
    if (!good && (retry === 'always' || (retry === 'transport' && reply.code === ApiResultCode.transport))) {
      again = timers.after(1000, () => void load(page, failures + 1))
      // Not a loading circle for ever: the list says why it is empty, at once where it was refused, and goes on asking.
      if ((failures === 2 || !isLost(reply.code)) && !rows.value.length) {
        stopLoading()
        list.value?.loadFailed(reply)
      }
      return
    }
    stopLoading()
    if (changing.value) calm = timers.after(300, () => (changing.value = false))
    if (!good) {
      if (page.page === 1) clear()
      else toast(reply.msg)
      return list.value?.loadFailed(reply)
    }
    const found = getRows(reply.data)
    const newRows = 'all' in found ? found.all : found.list
    rows.value = page.page === 1 ? newRows : [...rows.value, ...newRows]
    total.value = ('total' in found && found.total) || rows.value.length
    data.value = reply.data
    loaded?.(reply.data, page.page)
    if (page.page === 1) list.value?.getnoEmpty()
    if (otherRows && list.value) list.value.scrollTop = 0
    otherRows = false
    const pages = page.page === 1 ? Math.floor(newRows.length / page.limit) : 0
    show(Math.max(pages, ('current_page' in found && Number(found.current_page)) || page.page))
  }

  /** The page that came last. */
  let last = 1
  function show(current_page = last) {
    last = current_page
    list.value?.loadSuccess({ list: rows.value, total: total.value, current_page })
  }
  const reload = () => load({ page: 1, limit: option.limit ?? 30 })
  if (fresh) onShow(() => void reload())
  else onBeforeMount(() => void reload())

  return reactive({
    rows,
    total,
    /** What came with the rows, for figures that stand beside them. It goes when they go. */
    data,
    data_loading,
    load,
    /** After a search, a filter or a change. */
    reload,
    /** Takes out a row that no longer exists. */
    drop(row: Row) {
      const left = rows.value.filter(other => other !== row)
      // It may have been read anew since it was tapped.
      if (left.length === rows.value.length) return void reload()
      rows.value = left
      total.value--
      // Later pages have moved up by one.
      if (rows.value.length < total.value) void reload()
      else show(1)
    },
    bind: reactive({
      ref: (instance: unknown) => void (list.value = instance as ScrollList),
      /** Its rows may have come before it was drawn, or drawn again. */
      onVnodeMounted: () => void (data.value && show()),
      option,
      loading: data_loading,
      changing,
      onLoad: load,
    }),
  })
}

export type List<Row> = Omit<ReturnType<typeof useList<Row>>, 'data'>
