import { expect, test, vi } from 'vitest'
import * as dialogs from '@/platform/dialogs'
import { meantRates } from './rate'

test.each([
  [['0.8'], '0.8折即只收原价的8%，是否确定'],
  [['9', '0.95', ''], '0.95折即只收原价的9.5%，是否确定'],
  [['8', '10', '', '0', '1'], undefined],
])('the rates %j ask "%s"', async (rates, question) => {
  const confirmed = vi.spyOn(dialogs, 'confirmed').mockResolvedValue(false)
  expect(await meantRates(...rates)).toBe(!question)
  expect(confirmed.mock.calls).toEqual(question ? [[question]] : [])
  confirmed.mockRestore()
})
