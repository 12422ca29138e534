import type { ReferralTierDetail } from '@velmora/contract/marketing/referral'
import { expect, test } from 'vitest'
import { countRewards, newReferralSet, referralBody, shownSet } from './referralForm'

const none = { product_sets: [], card_sets: [] }
const start = { id: '' as const, enabled: true, second: false, members: [], before: none }

test('a new set sends empty text for whatever was not filled in', () => {
  const { is_default, status, reward_config_type, ...rest } = referralBody(newReferralSet(), start)
  expect([is_default, status, reward_config_type]).toEqual([1, 1, 1])
  expect(new Set(Object.values(rest))).toEqual(new Set(['']))
})

test('what was taken out since the set was loaded goes without a reward, and a share takes all away', () => {
  const before = { product_sets: [{ data_id: 3, type: 1 as const, ref_1_percent: '5.00' }], card_sets: [] }
  const set = {
    ...newReferralSet(),
    reward_config_type: 2 as const,
    product_sets: [{ data_id: 4, type: 2 as const, ref_1_money: '5', ref_2_money: '' }],
  }
  const zeros = { ref_1_money: 0, ref_1_percent: 0, ref_2_money: 0, ref_2_percent: 0 }
  expect(JSON.parse(referralBody(set, { ...start, before }).product_sets)).toEqual([
    { data_id: 4, type: 2, ...zeros, ref_1_money: '5' },
    { data_id: 3, type: 1, ...zeros },
  ])
  expect(referralBody({ ...set, reward_config_type: 1 }, { ...start, before }).product_sets).toBe('')
})

test('a loaded set shows no zeros, and counts what earns something on each level', () => {
  const set = { referee_commission: '0.00', referee_integral: 0, l2_referee_commission: '0.00', is_default: 0, reward_config_type: 2 }
  const reward = { data_id: 3, type: 1, ref_1_percent: '5.00', ref_1_money: '0.00', ref_2_percent: '0.00', ref_2_money: '0.00' }
  const shown = shownSet({ ...set, product_sets: [reward], card_sets: [] } as unknown as ReferralTierDetail)
  expect(shown).toMatchObject({ referee_commission: '', referee_integral: '', l2_referee_commission: '0.00', referee_coupon_id: '' })
  expect(([1, 2] as const).map(level => countRewards(shown.product_sets, level))).toEqual([1, 0])
  expect(referralBody(shown, { ...start, members: [7, 8] })).toMatchObject({ is_default: '', user_ids: '7,8' })
})
