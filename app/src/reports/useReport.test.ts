import { ApiResultCode } from '@velmora/contract/wire'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import type { Reply } from '@/platform/screen'
import { show } from '@/platform/testing'
import { useFigures } from './useReport'

type Answer = (reply: Reply<string>) => void
let answers: Answer[]
let figures: ReturnType<typeof useFigures<string>>
let screen: ReturnType<typeof show>

beforeEach(() => {
  vi.useFakeTimers()
  answers = []
  screen = show(
    defineComponent(() => {
      figures = useFigures(() => new Promise<Reply<string>>(resolve => answers.push(resolve)))
      return () => null
    }),
  )
})
afterEach(() => {
  screen.close()
  vi.useRealTimers()
})

const answer = async (place: number, code: number, data = '') => {
  answers[place]!({ data: { code, msg: `code ${code}`, data } })
  await vi.advanceTimersByTimeAsync(0)
}
const shown = () => [figures.data, figures.failed?.msg]

test('figures of another period never stand for long, nor does an old reply replace a newer one', async () => {
  figures.load()
  await answer(0, 0, 'today')
  figures.load()
  figures.load()
  await vi.advanceTimersByTimeAsync(499)
  expect(shown()).toEqual(['today', undefined])
  await vi.advanceTimersByTimeAsync(1)
  expect(shown()).toEqual([undefined, undefined])
  await answer(2, 0, 'month')
  await answer(1, 0, 'week')
  expect(shown()).toEqual(['month', undefined])
})

test('a lost reply is asked for again each second, and in the end why is said; a refusal is shown at once', async () => {
  figures.load()
  for (const lost of [0, 1, 2]) {
    expect(figures.failed).toBeUndefined()
    await answer(lost, ApiResultCode.transport)
    await vi.advanceTimersByTimeAsync(1000)
  }
  expect(figures.failed?.msg).toBe(`code ${ApiResultCode.transport}`)
  await answer(3, 0, 'back')
  expect(shown()).toEqual(['back', undefined])

  figures.load()
  await answer(4, ApiResultCode.refused)
  await vi.advanceTimersByTimeAsync(5000)
  expect([shown(), answers.length]).toEqual([[undefined, `code ${ApiResultCode.refused}`], 5])

  // The rows beside them have come after all.
  figures.again()
  await answer(5, 0, 'now')
  figures.again()
  expect([shown(), answers.length]).toEqual([['now', undefined], 6])
})
