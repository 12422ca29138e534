import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { show } from '@/platform/testing'
import scrollList from './scrollList.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('asks for pages until all rows are in, or one brings nothing, and for none while another screen covers it', async () => {
  const height = vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get')
  for (const [held, total, seen, pages] of [
    [5, 5, true, 3],
    [3, 5, true, 3],
    [0, 5, true, 1],
    [5, 5, false, 1],
  ] as const) {
    height.mockReturnValue(seen ? 600 : 0)
    const asked: number[] = []
    const list = ref<InstanceType<typeof scrollList>>()
    const rows: number[] = []
    const load = ({ page }: { page: number }) => {
      if (asked.push(page) > 9) throw new Error('asks without end')
      rows.push(...[1, 2].slice(0, held - rows.length))
      void Promise.resolve().then(() => list.value!.loadSuccess({ list: rows, total, current_page: page }))
    }
    show(defineComponent({ render: () => h(scrollList, { ref: list, option: {}, onLoad: load }) }))
    load({ page: 1 })
    await vi.advanceTimersByTimeAsync(1000)
    expect(asked).toHaveLength(pages)
  }
})

test('rows that others are to replace take no tap; the failure that comes instead does', async () => {
  const list = ref<InstanceType<typeof scrollList>>()
  const { element } = show(defineComponent({ render: () => h(scrollList, { ref: list, changing: true }) }))
  expect(element.querySelector('.changing')).not.toBeNull()
  list.value!.loadFailed({ code: -1, msg: '' })
  await nextTick()
  expect(element.querySelector('.changing')).toBeNull()
})
