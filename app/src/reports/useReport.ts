import type { PeriodQuery, ReportPeriod, ReportRows } from '@velmora/contract/reports/report'
import type { Statistics, StatisticsQuery } from '@velmora/contract/reports/statistics'
import { ApiResultCode } from '@velmora/contract/wire'
import { reactive, shallowRef } from 'vue'
import type { Failure } from '@/components/lists/LoadFailed.vue'
import { getListLoadingTime, useList } from '@/components/lists/useList'
import { useAsk, useTimers, type Reply } from '@/platform/screen'
import { statistics } from './statistics'

/** The days that a report is about: bind `date_type` and `range` to its `PeriodTabs`. */
export function usePeriod({ date_type, start_time, end_time }: PeriodQuery = {}) {
  const period = reactive({
    date_type: date_type || ((start_time ? '' : 'tody') as ReportPeriod),
    range: { start_time: start_time ?? '', end_time: end_time ?? '' },
  })
  return Object.assign(period, { asked: () => ({ date_type: period.date_type, ...period.range }) })
}

/** Rows as a list takes them. */
export const asListPage = <Row>({ data, total, current_page }: ReportRows<Row>) => ({ list: data, total, current_page })

type Reports = { [Type in keyof Statistics as Statistics[Type] extends { result: ReportRows<unknown> } ? Type : never]: Statistics[Type] }
type RowOf<Type extends keyof Reports> = Reports[Type] extends { result: ReportRows<infer Row> } ? Row : never

/** A report over a period: its rows, a page at a time, and in `list.data` the figures of the whole period. */
export function useReport<Type extends keyof Reports>(
  type: Type,
  limit: number,
  filters: () => Omit<StatisticsQuery, 'type'> = () => ({}),
  options: { loaded?: (data: Reports[Type]) => void; emptyText?: string } = {},
) {
  const period = usePeriod()
  const list = useList<RowOf<Type>, Reports[Type]>(
    page => statistics(type, { ...period.asked(), ...filters(), ...page }) as Promise<Reply<Reports[Type]>>,
    { limit, retry: 'transport', onShow: true, rows: ({ result }) => asListPage(result as ReportRows<RowOf<Type>>), ...options },
  )
  return { period, list }
}

/** Figures that are asked for by themselves, again each second while the network fails. Old ones go when new ones take long. */
export function useFigures<Data>(question: () => Promise<Reply<Data>>) {
  const ask = useAsk()
  const { after, stop } = useTimers()
  const data = shallowRef<Data>()
  const figures = reactive({
    data,
    loading: false,
    failed: undefined as Failure | undefined,
    load: () => load(),
    /** For the list beside them: once its rows come, so do figures that had failed. */
    again: () => void (figures.failed && load()),
  })
  let latest = 0
  let slow: ReturnType<typeof setTimeout>
  let again: ReturnType<typeof setTimeout>

  async function load(failures = 0) {
    const request = ++latest
    stop(again)
    if (!failures) {
      stop(slow)
      slow = after(getListLoadingTime, () => {
        data.value = undefined
        figures.loading = !figures.failed
      })
    }
    const reply = await ask(question())
    if (request !== latest) return
    const lost = reply.code === ApiResultCode.transport
    if (lost) again = after(1000, () => void load(failures + 1))
    // Nobody watches a circle for ever.
    if (lost && failures < 2) return
    stop(slow)
    figures.loading = false
    figures.failed = reply.code < 0 ? reply : undefined
    data.value = reply.code < 0 ? undefined : reply.data
  }
  return figures
}
