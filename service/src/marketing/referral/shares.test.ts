import { expect, test } from 'vitest'
import { shareOf } from './shares'

/** Items 1 and 2, and card type 9. */
const entry = { product_id: null, card_id: null, ref_1_percent: '0', ref_1_money: '0', ref_2_percent: '0', ref_2_money: '0' }
const entries = [
  { ...entry, product_id: 1, type: 1 as const, ref_1_percent: '10', ref_1_money: '99', ref_2_percent: '5' },
  { ...entry, product_id: 2, type: 2 as const, ref_1_percent: '99', ref_1_money: '8', ref_2_money: '3' },
  { ...entry, card_id: 9, type: 1 as const, ref_1_percent: '2' },
]
const set = {
  referee_commission_first: '10',
  referee_commission_other: '5',
  l2_referee_commission_first: '4',
  l2_referee_commission_other: '0.5',
}
const one = { product_id: 1, number: 1, price: '100' }
const two = { product_id: 2, number: 2, price: '50' }
const card = { card_id: 9, number: 1, price: '1000' }

// oxfmt-ignore
test.each([
  // what he spent                              mode  income     first  bought        referrer  his own
  ['100 for the first time',                       1, '100.00',  true,  [one],        '10.00',  '4.00'],
  ['100 once more',                                1, '100.00',  false, [one],        '5.00',   '0.50'],
  ['9.90, rounded to cents',                       1, '9.90',    false, [one],        '0.50',   '0.05'],
  ['100 on an item with a share',                  2, '100.00',  true,  [one],        '10.00',  '5.00'],
  ['100 on two pieces with an amount each',        2, '100.00',  false, [two],        '16.00',  '6.00'],
  ['both, with an offer that took off a quarter',  2, '150.00',  false, [one, two],   '23.50',  '9.75'],
  ['100 on one item, with another as a present',   2, '100.00',  true,  [one, { ...two, price: '0' }], '10.00', '5.00'],
  ['1000 on a card',                               2, '1000.00', false, [card],       '20.00',  '0.00'],
  ['an item that earns nothing',                   2, '100.00',  false, [{ ...one, product_id: 3 }], '0.00', '0.00'],
  ['an amount that was typed',                     2, '100.00',  false, [],           '0.00',   '0.00'],
] as const)('%s', (_, mode, income, first, lines, referrer, above) => {
  const bought = { income, first, lines: [...lines] }
  const rules = { ...set, reward_config_type: mode }
  expect([shareOf(rules, entries, bought, 1), shareOf(rules, entries, bought, 2)]).toEqual([referrer, above])
})
