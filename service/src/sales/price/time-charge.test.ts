import { expect, test } from 'vitest'
import { timeCharge } from './time-charge'

// oxfmt-ignore
test.each([
  // used    charged                                       due
  ['95:59', '30.00 an hour, by the minute',                '47.50'],
  ['0:59',  '30.00 an hour, by the minute',                '0.00'],
  ['70:00', '30.00 an hour, 10 minutes over are free',     '30.00'],
  ['71:00', '30.00 an hour, 10 minutes over are free',     '60.00'],
  ['10:00', '30.00 an hour, 10 minutes over are free',     '0.00'],
])('%s at %s', (used, how, due) => {
  const [minutes, seconds] = used.split(':').map(Number) as [number, number]
  const rule = { minutes: 60, price: '30.00', unit_minute: how.includes('by the minute') ? 1 : 0, add_minutes: 10 }
  expect(timeCharge(rule, minutes * 60 + seconds)).toBe(due)
})
