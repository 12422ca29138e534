import { expect, test } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { show } from '@/platform/testing'
import scrollList from './scrollList.vue'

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
    for (let i = 0; i < 20; i++) await nextTick()
    expect(asked).toHaveLength(pages)
  }
})
