import { OfferStatus } from '@velmora/contract/marketing/offers'
import { expect, test, vi } from 'vitest'
import { timeOf } from '@/platform/time'
import { fillOffer, fullMinusFault, newOffer, rebateFault } from './offerForms'

vi.useFakeTimers({ now: timeOf([2027, 1, 15, 12]) })
const period = { start_time: '2027-01-10 08:00:00', end_time: '2027-02-10 20:00:00' }

test.each([
  [{}, undefined],
  [{ end_time: '2027-01-15 11:00:00' }, '结束时间不可小于当前时间'],
  [{ start_time: '2027-03-01 08:00:00', end_time: '2027-01-15 11:00:00' }, '结束时间不可小于当前时间'],
  [{ start_time: period.end_time }, '结束时间不可小于开始时间'],
])('an offer with %j: %s', (typed, fault) => expect(fullMinusFault({ ...newOffer(), ...period, ...typed })).toBe(fault))

test.each([
  [{}, undefined],
  [{ full: '' }, '请输入起返金额'],
  [{ give: '' }, '请输入返利比例'],
  [{ give: '0' }, undefined],
  [{ give: '-1' }, '返利比例不能小于0'],
  [{ give: '100.5' }, '返利比例不能大于100'],
  [{ start_time: '' }, '请选择开始时间'],
  [{ end_time: '' }, '请选择结束时间'],
  [{ end_time: '2027-01-14 13:00:00' }, undefined],
  [{ end_time: '2027-01-14 11:00:00' }, '结束时间不可小于今天'],
  [{ start_time: period.end_time }, '结束时间不可小于开始时间'],
])('a rebate with %j: %s', (typed, fault) =>
  expect(rebateFault({ ...newOffer(), ...period, full: '100', give: '100', ...typed })).toBe(fault),
)

test('an expired offer opens switched off, to the hour, and without what is 0', () => {
  const offer = { ...newOffer(), give: '', sms_send: 1 as const }
  const record = { id: 7, full: '100.00', give: '0.00', status: OfferStatus.expired, use_min: '2', product_canot: '' }
  fillOffer(offer, { ...record, start_time: 0, end_time: timeOf([2027, 1, 5, 9, 30, 15]) / 1000 })
  const times = { start_time: '', end_time: '2027-01-05 09:00:00' }
  expect(offer).toEqual({
    id: 7,
    full: '100.00',
    give: '',
    ...times,
    status: OfferStatus.off,
    sms_send: 0,
    use_min: '2',
    product_canot: '',
  })
})
