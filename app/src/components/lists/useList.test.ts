import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, h, ref } from 'vue'
import { provideScreen, type Reply } from '@/platform/screen'
import { relaunch, topScreen } from '@/platform/stack'
import { useList } from './useList'

type Row = { name: string }
type Answer = (reply: Reply<{ list: Row[]; total: number; current_page: number }>) => void

let answers: Answer[] = []
let limits: number[] = []
const tab = ref(1)
let list: ReturnType<typeof useList<Row>>
let close: () => void

const rows = (...names: string[]) => ({
  data: { code: 0, msg: '', data: { list: names.map(name => ({ name })), total: 9, current_page: 1 } },
})
const names = () => list.rows.map(row => row.name).join()

beforeEach(() => {
  vi.useFakeTimers()
  answers = []
  limits = []
  tab.value = 1
  relaunch('/pages/login/login')
  const Host = {
    setup() {
      list = useList<Row>(({ limit }) => {
        limits.push(limit * tab.value)
        return new Promise(resolve => answers.push(resolve))
      })
      return () => null
    },
  }
  const app = createApp({ setup: () => (provideScreen(topScreen()!), () => h(Host)) })
  app.mount(document.createElement('div'))
  close = () => app.unmount()
  // What it asks by itself is none of the tests' questions.
  answers = []
  limits = []
})
afterEach(() => {
  close()
  vi.useRealTimers()
})

test('the reply to an older question never joins or replaces the rows of a newer one', async () => {
  void list.reload()
  void list.reload()
  answers[1]!(rows('new'))
  await vi.advanceTimersByTimeAsync(0)
  answers[0]!(rows('old'))
  await vi.advanceTimersByTimeAsync(0)
  expect(names()).toBe('new')
})

test('after a search no tap counts until the new rows have been seen; the same rows take it at once', async () => {
  const takesTaps = async (ms: number) => (await vi.advanceTimersByTimeAsync(ms), !list.bind.changing)
  void list.reload()
  answers[0]!(rows('a'))
  expect(await takesTaps(0)).toBe(true)
  tab.value = 2
  void list.reload()
  expect(await takesTaps(200)).toBe(false)
  answers[1]!(rows('b'))
  expect([await takesTaps(299), await takesTaps(1)]).toEqual([false, true])
  void list.reload()
  expect(await takesTaps(0)).toBe(true)
})

test('loading shows after half a second only, and failures are tried again each second until the screen closes', async () => {
  void list.reload()
  await vi.advanceTimersByTimeAsync(499)
  expect(list.data_loading).toBe(false)
  await vi.advanceTimersByTimeAsync(1)
  expect(list.data_loading).toBe(true)
  answers[0]!({ data: { code: -100001, msg: '', data: null as never } })
  await vi.advanceTimersByTimeAsync(1000)
  answers[1]!(rows('a'))
  await vi.advanceTimersByTimeAsync(2000)
  expect([names(), list.data_loading, answers.length]).toEqual(['a', false, 2])

  void list.reload()
  close()
  answers[2]!({ data: { code: -1, msg: '', data: null as never } })
  await vi.advanceTimersByTimeAsync(5000)
  expect(answers).toHaveLength(3)
})

test('a list that stays empty says why after three failures, and fills by itself when the network is back', async () => {
  const area = { scrollTop: 0, loadSuccess: vi.fn(), loadFailed: vi.fn(), getnoMore: vi.fn(), getnoEmpty() {} }
  list.bind.ref(area)
  void list.reload()
  const lost = { data: { code: -100001, msg: 'offline', data: null as never } }
  for (const attempt of [0, 1, 2, 3]) {
    expect([list.data_loading, area.loadFailed.mock.calls]).toEqual([attempt === 1 || attempt === 2, attempt < 3 ? [] : [[lost.data]]])
    answers[attempt]!(lost)
    await vi.advanceTimersByTimeAsync(1000)
  }
  answers[4]!(rows('a'))
  await vi.advanceTimersByTimeAsync(0)
  expect([names(), area.getnoMore.mock.calls.length]).toEqual(['a', 1])
})

test('that there are none is said of what was asked last only, and so are the figures beside the rows', async () => {
  const area = { scrollTop: 0, loadSuccess() {}, getnoMore() {}, getnoEmpty: vi.fn() }
  list.bind.ref(area)
  void list.reload()
  answers[0]!(rows())
  await vi.advanceTimersByTimeAsync(0)
  area.getnoEmpty.mockClear()

  void list.reload()
  expect(area.getnoEmpty).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(600)
  expect(list.data).toMatchObject({ total: 9 })
  // A search while the list is still being refreshed.
  tab.value = 2
  void list.reload()
  expect([area.getnoEmpty.mock.calls.length, list.data]).toEqual([1, undefined])
})

test('where a row has gone, the next one is asked for', async () => {
  void list.reload()
  answers[0]!(rows('a', 'b'))
  await vi.advanceTimersByTimeAsync(0)
  list.drop(list.rows[0]!)
  expect([names(), answers.length]).toEqual(['b', 2])
})

test('a row that was read anew since it was tapped goes all the same', async () => {
  void list.reload()
  answers[0]!(rows('a', 'b'))
  await vi.advanceTimersByTimeAsync(0)
  const tapped = list.rows[0]!
  void list.reload()
  answers[1]!(rows('a', 'b'))
  await vi.advanceTimersByTimeAsync(0)
  list.drop(tapped)
  answers[2]!(rows('b'))
  await vi.advanceTimersByTimeAsync(0)
  expect(names()).toBe('b')
})

test('a list that is drawn after its rows have come hears of them', async () => {
  void list.reload()
  answers[0]!(rows('a'))
  await vi.advanceTimersByTimeAsync(0)
  const area = { loadSuccess: vi.fn() }
  list.bind.ref(area)
  list.bind.onVnodeMounted()
  expect(area.loadSuccess).toHaveBeenCalledWith({ list: list.rows, total: 9, current_page: 1 })
})

test('another question begins at the top, a refresh keeps rows and place', async () => {
  const area = { scrollTop: 0, loadSuccess: vi.fn(), getnoMore() {}, getnoEmpty() {} }
  list.bind.ref(area)
  const page = (from: number) => rows(...Array.from({ length: 30 }, (_, row) => String(from + row)))
  void list.reload()
  answers[0]!(page(0))
  await vi.advanceTimersByTimeAsync(0)
  void list.load({ page: 2, limit: 30 })
  answers[1]!(page(30))
  await vi.advanceTimersByTimeAsync(0)

  area.scrollTop = 900
  void list.reload()
  await vi.advanceTimersByTimeAsync(600)
  expect([list.rows.length, limits]).toEqual([60, [30, 30, 60]])
  answers[2]!(rows(...names().split(',')))
  await vi.advanceTimersByTimeAsync(0)
  expect([area.scrollTop, area.loadSuccess.mock.lastCall![0].current_page]).toEqual([900, 2])

  tab.value = 2
  void list.reload()
  answers[3]!(rows('a'))
  await vi.advanceTimersByTimeAsync(0)
  expect([area.scrollTop, limits.at(-1), names()]).toEqual([0, 60, 'a'])
})
