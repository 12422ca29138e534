import { expect, test } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { show } from '@/platform/testing'
import ItemCount from './ItemCount.vue'

test('what is typed key by key is the count that the field shows', async () => {
  const count = ref<number | string>(0)
  const most = (wanted: number | string) => void (count.value = Number(wanted) <= 12 ? Number(wanted) : 0)
  const { element } = show(
    defineComponent(() => () => h(ItemCount, { whole: true, keep: true, modelValue: count.value, 'onUpdate:modelValue': most })),
  )
  const field = element.querySelector('input')!
  field.dispatchEvent(new Event('focus'))
  const seen = []
  for (const key of ['1', '2', '5', '7']) {
    field.value += key
    field.dispatchEvent(new Event('input'))
    await nextTick()
    seen.push([field.value, count.value])
  }
  // There are no more than 12.
  expect(seen).toEqual([
    ['1', 1],
    ['12', 12],
    ['', 0],
    ['7', 7],
  ])
  field.dispatchEvent(new Event('blur'))
  await nextTick()
  expect(field.value).toBe('7')
})

test('a field of a cart that is emptied and filled anew keeps its row', async () => {
  const count = ref<number | string>(2)
  const counts: unknown[] = []
  const set = (wanted: number | string) => void counts.push((count.value = wanted))
  const { element } = show(defineComponent(() => () => h(ItemCount, { modelValue: count.value, 'onUpdate:modelValue': set })))
  const field = element.querySelector('input')!
  field.dispatchEvent(new Event('focus'))
  for (const text of ['', '0', '0.', '0.5', '']) {
    field.value = text
    field.dispatchEvent(new Event('input'))
    await nextTick()
    expect(field.value).toBe(text)
  }
  expect(counts).toEqual(['0.5'])
  field.dispatchEvent(new Event('blur'))
  expect(counts).toEqual(['0.5', ''])
})
