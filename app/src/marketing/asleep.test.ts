import { afterEach, expect, test, vi } from 'vitest'
import { setClock } from '@/platform/time'
import { asleepFor } from './asleep'

const at = 1_800_000_000

afterEach(() => {
  vi.useRealTimers()
  setClock(Date.now(), 'Asia/Shanghai', Date.now())
})

test('whole days by the clock of the shop, whatever the phone believes', () => {
  const phone = (at + 3 * 86_400) * 1000
  vi.useFakeTimers({ now: phone, toFake: ['Date'] })
  setClock(at * 1000, 'Asia/Shanghai', phone)
  const hour = 3600
  const cases = [0, at - (45 * 24 + 5) * hour, at - 23 * hour, at + hour]
  expect(cases.map(asleepFor)).toEqual(['从未消费', '45天未消费', '0天未消费', '0天未消费'])
})
