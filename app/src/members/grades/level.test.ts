import { expect, test } from 'vitest'
import { handLevel, rateText, type LevelPickerMode } from './level'

test.each<[LevelPickerMode, number | undefined, object]>([
  [1, 1, { StoredValueCard: { levName: '金卡', level_id: 3 } }],
  [1, 2, { equity: { name: '金卡', level_id: 3 } }],
  [1, undefined, { equity: { name: '金卡', level_id: 3 } }],
  [2, 1, { user: { level_name: '金卡', level_id: 3 } }],
  [3, undefined, {}],
  [4, undefined, { FollowCard: { level_name: '金卡', level_id: 3 } }],
])('mode %i, i %s', (mode, i, filled) => {
  const host = () => ({ StoredValueCard: {}, equity: {}, user: {}, FollowCard: {} })
  const beneath = host()
  handLevel(mode, beneath, { id: 3, name: '金卡' }, i)
  expect(beneath).toEqual({ ...host(), ...filled })
})

test('rates as shops say them', () => expect([100, 95, 85].map(rateText)).toEqual(['无折扣', '9.50折', '8.50折']))
