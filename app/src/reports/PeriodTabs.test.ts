import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, reactive } from 'vue'
import { show } from '@/platform/testing'
import { bookPeriods, monthPeriods, reportPeriods } from './periods'
import PeriodTabs from './PeriodTabs.vue'

/** Lets the screen follow. Vue takes no notice of a tap in the very moment in which a control appeared. */
async function settle() {
  await new Promise(resolve => setTimeout(resolve))
  vi.setSystemTime(Date.now() + 1000)
}

beforeEach(() => void vi.useFakeTimers({ now: new Date('2027-01-10T12:00:00'), toFake: ['Date'] }))

async function tabs(of: Record<string, string | number>, more?: 'range' | 'month', once = false) {
  const period = reactive({ code: Object.values(of)[0]!, range: { start_time: '', end_time: '' } })
  const choose = vi.fn()
  const screen = show(
    defineComponent(
      () => () =>
        h(PeriodTabs<string | number>, {
          of,
          more,
          once,
          modelValue: period.code,
          range: period.range,
          'onUpdate:modelValue': code => (period.code = code),
          'onUpdate:range': range => (period.range = range!),
          onChoose: () => choose({ ...period, range: Object.values(period.range).join() }),
        }),
    ),
  )
  await settle()
  return {
    period,
    choose,
    lit: () => screen.element.querySelector('[aria-selected=true]')!.textContent,
    async tap(...texts: string[]) {
      for (const text of texts) {
        const controls = [...screen.element.querySelectorAll<HTMLElement>('[role=tab], button, li')]
        controls
          .filter(control => control.textContent!.trim() === text)
          .at(-1)!
          .click()
        await settle()
      }
    },
  }
}

test('a tap on a period loads it, once more if it is in force; a period set from elsewhere lights up alone', async () => {
  const { period, choose, lit, tap } = await tabs(bookPeriods)
  await tap('今天', '本月')
  expect(choose.mock.calls.map(([{ code }]) => code)).toEqual([0, 3])
  period.code = bookPeriods.全部
  await settle()
  expect([lit(), choose.mock.calls.length]).toEqual(['全部', 2])
})

test('"更多" changes nothing before two dates are confirmed, and a named period drops them', async () => {
  const { choose, lit, tap } = await tabs(reportPeriods, 'range')
  await tap('更多')
  expect([lit(), choose.mock.calls.length]).toEqual(['今天', 0])
  await tap('开始时间', '9日', '结束时间', '确定')
  expect([lit(), choose.mock.lastCall]).toEqual(['更多', [{ code: '', range: '2027-01-09,2027-01-09' }]])
  await tap('上月')
  expect([lit(), choose.mock.lastCall]).toEqual(['上月', [{ code: 'lastMonth', range: ',' }]])
})

test('where periods load once, a tap on the one in force does nothing, but "更多" always asks for dates', async () => {
  const { choose, tap } = await tabs(reportPeriods, 'range', true)
  await tap('今天', '昨天', '昨天')
  expect(choose).toHaveBeenCalledTimes(1)
  await tap('更多', '开始时间', '结束时间', '确定', '更多', '开始时间', '结束时间', '确定')
  expect(choose).toHaveBeenCalledTimes(3)
})

test('another month takes the place of "更多"; the month before January lies in the year before', async () => {
  const { choose, lit, tap } = await tabs(monthPeriods(), 'month')
  await tap('上月', '更多', '3月', '确定')
  expect(choose.mock.calls.map(([{ code }]) => code)).toEqual(['2026-12', '2027-03'])
  expect(lit()).toBe('2027-03')
  await tap('本月')
  expect([lit(), choose.mock.lastCall![0].code]).toEqual(['本月', '2027-1'])
})
