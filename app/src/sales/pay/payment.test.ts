import { beforeEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { ScanPayApi } from '@/api/catalogue'
import * as scanner from '@/platform/phone/scanner'
import { show } from '@/platform/testing'
import payment from './payment.vue'
import { useScanToCollect } from './scanToCollect'

beforeEach(() => void vi.useFakeTimers())

test.each([
  ['', '扫码收款保存(线下自行收款）'],
  ['保存', '扫码收款保存(线下自行收款）'],
  ['确定', '扫码收款确定'],
])('the bar with the label "%s" reads %s', (textName, text) => {
  expect(show(payment, { textName }).text()).toBe(text)
})

test('a bill is settled once however often one taps, and not at all while it is on its way', () => {
  const settled = vi.fn()
  const bar = show(payment, { onPayment: settled })
  for (const wait of [0, 500, 1400]) {
    vi.advanceTimersByTime(wait)
    bar.tap('保存')
  }
  expect(settled).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(2500)
  bar.tap('保存')
  expect(settled).toHaveBeenCalledTimes(2)

  const busy = show(payment, { busy: true, onPayment: settled, onStartLogin: settled })
  busy.element.querySelectorAll('button').forEach(button => button.click())
  expect(settled).toHaveBeenCalledTimes(2)
})

const reply = <T>(code: number, data: T = null as T, msg = '') => Promise.resolve({ data: { code, msg, data } })

/** A checkout that collects; `states` are the replies to its polls. */
function collecting(...states: [code: number, payment_status?: 0 | 1][]) {
  vi.spyOn(scanner, 'scanCode').mockResolvedValue('1234')
  const charges = vi.spyOn(ScanPayApi, 'paymentScanPay').mockReset()
  charges.mockReturnValueOnce(reply(-100001)).mockReturnValue(reply(0, { id: 7 }))
  const polls = vi.spyOn(ScanPayApi, 'paymentStatus').mockReset()
  polls.mockImplementation(() => {
    const [code, payment_status = 0] = states.shift() ?? [0]
    return reply(code, { payment_status })
  })
  const popup = { open: vi.fn(), close: vi.fn() }
  const paid = vi.fn()
  let scan!: ReturnType<typeof useScanToCollect>
  const screen = show({
    setup() {
      scan = useScanToCollect(ref(popup))
      return () => null
    },
  })
  const collect = (amount = '9.90') => void scan.collect(amount).then(paid)
  collect()
  return { charges, polls, popup, paid, screen, collect, cancel: scan.cancel }
}

test('a charge is polled each second, through lost replies, until the customer has paid', async () => {
  const { paid, popup, polls } = collecting([0], [-100001], [0, 1])
  await vi.advanceTimersByTimeAsync(3999)
  expect([popup.open.mock.calls.length, paid.mock.calls.length]).toEqual([1, 0])
  await vi.advanceTimersByTimeAsync(1)
  expect(paid).toHaveBeenCalledWith(true)
  await vi.advanceTimersByTimeAsync(5000)
  expect([polls.mock.calls.length, popup.close.mock.calls.length]).toEqual([3, 1])
})

test.each(['refused', 'cancelled', 'left'])('nothing is settled when the charge is %s, and the polls end', async how => {
  const { paid, polls, cancel, screen } = collecting([0], how === 'refused' ? [-1] : [0], [0, 1])
  await vi.advanceTimersByTimeAsync(2500)
  if (how === 'cancelled') cancel()
  if (how === 'left') screen.close()
  await vi.advanceTimersByTimeAsync(9000)
  expect(paid).not.toHaveBeenCalledWith(true)
  expect(polls).toHaveBeenCalledTimes(how === 'refused' ? 2 : 1)
})

test('who has paid is not charged again when his bill failed, or was given up too early', async () => {
  const { charges, collect, paid, cancel } = collecting([0], [0, 1], [0, 1])
  await vi.advanceTimersByTimeAsync(2500)
  cancel()
  collect()
  await vi.advanceTimersByTimeAsync(0)
  collect()
  await vi.advanceTimersByTimeAsync(0)
  expect([paid.mock.calls, charges.mock.calls.length]).toEqual([[[true], [true]], 2])
  collect('5.00')
  await vi.advanceTimersByTimeAsync(0)
  expect(charges).toHaveBeenCalledTimes(3)
})
