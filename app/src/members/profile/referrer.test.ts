import { expect, test } from 'vitest'
import { handOver, type ReferrerPickerMode } from './referrer'

const member = { id: 7, name: '王芳' }
const screen = () => ({
  referees: '',
  referees_id: 5,
  referral: '',
  referral_id: 6,
  user: { parent_name: '' },
  Memberinformation: { parent: {}, parent_id: null },
})

test.each<[ReferrerPickerMode, object]>([
  [1, { referees: '王芳', referees_id: 7 }],
  [2, { referral: '王芳', referral_id: 7 }],
  [3, { user: { parent_name: '王芳', parent_id: 7 } }],
  [4, { Memberinformation: { parent: member, parent_id: 7 } }],
])('mode %i fills in its own fields only', (mode, filled) => {
  const host = screen()
  expect(handOver(mode, host, member, 8)).toBeUndefined()
  expect(host).toEqual({ ...screen(), ...filled })
})

test.each<[ReferrerPickerMode, number | '', string | undefined]>([
  [1, 6, '推荐人和被推荐人不能为同一人'],
  [2, 5, '推荐人和被推荐人不能为同一人'],
  [3, 9, '推荐人和会员不能为同一人'],
  [4, 9, '推荐人和会员不能为同一人'],
  [1, 9, undefined],
])('mode %i with member %s is answered with %s', (mode, id, refusal) => {
  expect(handOver(mode, screen(), { id: Number(id), name: '' }, 9)).toBe(refusal)
})
