import { beforeEach, expect, test, vi } from 'vitest'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import { type HeaderMember, levelDays } from './header'
import userCard from './userCard.vue'

const now = Date.parse('2026-05-01T12:00:00+08:00')
const hours = (count: number) => now / 1000 + count * 3600

test.each([
  ['yesterday', { level_finishtime_timestamp: hours(-24) }, 0],
  ['in an hour', { level_finishtime_timestamp: hours(1) }, 1],
  ['in exactly 48 hours', { level_finishtime_timestamp: '', level_finishtime: hours(48) }, 2],
  ['in two days and an hour', { level_finishtime: hours(49) }, 2],
  ['never', { level_finishtime_timestamp: null }, undefined],
])('a grade that ends %s', (_, member, days) => expect(levelDays(member, now)).toBe(days))

const member: HeaderMember = { name: '李娜', mobile: '13812345678', store_id: 2, store: { id: 1, number: '0001' } }
const card = (info: HeaderMember, buckleCard: string | number = 0) => show(userCard, { info, buckleCard }).text()

beforeEach(() => {
  localStorage.clear()
  storage.set('is_admin', 1)
})

test.each([
  ['1', member, true, true],
  ['2', member, false, true],
  ['1', { ...member, store: { id: 2, number: '0001' } }, false, true],
  [0, member, false, false],
])('asked for with %s, the card names the store of a member from elsewhere and leads to his records', (buckleCard, info, number, links) => {
  const text = card(info, buckleCard)
  expect([text.includes('(0001)'), text.includes('会员详情') && text.includes('历史记录')]).toEqual([number, links])
})

test('whoever may not see phone numbers sees a masked one and cannot call it', () => {
  storage.set('is_admin', 0)
  const shown = show(userCard, { info: member })
  expect(shown.text()).toContain('138****5678')
  const leave = vi.spyOn(location, 'href', 'set')
  shown.tap('138')
  expect(leave).not.toHaveBeenCalled()
})
