import { expect, test } from 'vitest'
import { pointsForm, pointsSetting } from './points'

const saved = pointsSetting({
  card_money: '100',
  use_card_money: '0.00',
  sell_money: '',
  exchange_min: '500',
  is_open: true,
  forever: false,
  days: '365',
})

test('an amount of zero is nothing; the screen shows what was saved', () => {
  expect(saved).toMatchObject({
    is_open: 1,
    card_money: '100',
    use_card_money: '',
    sell_money: '',
    exchange_min: '500',
    expire_days: '365',
    card_integral: 1,
  })
  expect(pointsSetting({ ...pointsForm(saved), card_money: '10元' }).card_money).toBe('10元')
  expect(pointsForm(saved)).toMatchObject({ card_money: '100', forever: false, days: '365' })
  expect(pointsSetting({ ...pointsForm(saved), forever: true, is_open: false })).toMatchObject({ expire_days: 0, is_open: 2 })
})
