import { expect, test } from 'vitest'
import { offerDates, offerName, takeOff } from './storeOffers'

test.each([
  // bill, offer, typed discount, due, discount booked
  ['100.00', '0.00', '', '100.00', '0.00'],
  ['100.00', '10.00', '5.5', '84.50', '5.50'],
  ['100.00', '60.00', '50', '0.00', '40.00'],
  ['10.00', '20.00', '5', '0.00', '0.00'],
])('%s less %s and %s leaves no less than nothing', (total, offer, typed, due, discount) => {
  expect(takeOff(total, offer, typed)).toEqual({ due, discount })
})

test('an offer says what it takes off, and when', () => {
  const offer = { id: 1, full: '500.00', minus: '30.50', start_time: 1_767_225_600, end_time: 1_767_312_000 }
  expect(offerName(offer)).toBe('满500减30.5')
  expect(offerDates(offer)).toBe('活动日期：2026-01-01至2026-01-02')
  expect(offerDates(offer, true)).toBe('活动日期：2026年01月01日08时至2026年01月02日08时')
  expect(offerDates({ ...offer, end_time: 0 })).toBe('活动日期：无限制')
})
