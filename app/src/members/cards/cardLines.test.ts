import type { MemberCard } from '@velmora/contract/members/cards'
import { expect, test } from 'vitest'
import { daysLeft, isShown, leftOn, stateOf, validity } from './cardLines'

const item = (name: string, number: number, number_type = 1) => ({ product: { name }, number, number_type })
const card = (card_type: number, extra: object = {}) =>
  ({
    card_type,
    card_id: 1,
    surplus_number: 3,
    use_money: '80.00',
    duration_type: 2,
    is_expire: 0,
    expire_text: '12天',
    card: { level: { name: '金卡' } },
    products: [],
    ...extra,
  }) as unknown as MemberCard

test.each<[MemberCard, string, string | undefined, string]>([
  [card(1, { products: [item('理发', 3), item('洗头', 0, 2), item('护理', 2)] }), '余次：理发3次无限洗头+护理2次', undefined, ''],
  [card(1, { surplus_number: 0 }), '余次：', undefined, '已用尽'],
  [card(3, { products: [item('理发', 9, 2)] }), '余次：无限理发', '剩余天数：12天', ''],
  [card(3, { is_expire: 1 }), '余次：', '剩余天数：', '已过期'],
  [card(4, { use_money: '0.00' }), '余额：0.00', undefined, '已用尽'],
  [card(5, { products: [item('修护', 4), item('护理', 2)] }), '余次：4次+2次', undefined, ''],
  [card(5, { products: [item('修护', 4, 2)] }), '余次：不限次数，用尽为止', undefined, ''],
  [card(6, { duration_type: 1, is_expire: 1 }), '权益：金卡', '剩余时效：永久', ''],
  [card(6, { is_expire: 1 }), '权益：金卡', '剩余时效：', '已过期'],
  [card(7), '任选项目：3次', undefined, ''],
])('%#', (held, left, time, state) => {
  expect([leftOn(held).join('：'), validity(held)?.join('：'), stateOf(held)]).toEqual([left, time, state])
})

test('stored value and unusable counts are not listed as cards', () => {
  expect([card(2), card(1, { card_id: 7 }), card(1)].map(isShown)).toEqual([false, false, true])
})

test.each([
  [12.9, 0, 12],
  [0.5, 0, 0],
  [-3, 0, 0],
  [5, 2, 7],
])('a card with %f days to its end, paused for %i, has %i', (end, paused, left) => {
  const now = 2_000_000_000
  expect(daysLeft({ end_time: now + end * 86_400, suspend_time: paused && now - paused * 86_400 }, now)).toBe(left)
})
