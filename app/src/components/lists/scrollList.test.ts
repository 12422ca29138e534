import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { show } from '@/platform/testing'
import scrollList from './scrollList.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('asks for pages until all rows are in, or one brings nothing', async () => {
  for (const [held, total, pages] of [
    [5, 5, 3],
    [3, 5, 3],
    [0, 5, 1],
  ] as const) {
    const asked: number[] = []
    const list = ref<InstanceType<typeof scrollList>>()
    const rows: number[] = []
    const load = ({ page }: { page: number }) => {
      if (asked.push(page) > 9) throw new Error('asks without end')
      rows.push(...[1, 2].slice(0, held - rows.length))
      void Promise.resolve().then(() => list.value!.loadSuccess({ list: rows, total, current_page: page }))
    }
    show(defineComponent({ render: () => h(scrollList, { ref: list, option: {}, onLoad: load }) }))
    await vi.advanceTimersByTimeAsync(1000)
    expect(asked).toHaveLength(pages)
  }
})
