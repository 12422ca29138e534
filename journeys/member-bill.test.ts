import { jsonText } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import { counter } from './counter'
import { enter, person } from './person'

const cashier = await person()
const { page, screen, signIn, ask } = cashier
const { home, button, booked, network, tap, start, toBill, due, pay, record } = counter(cashier)

test('a member pays less by his coupons and rewards, and refuses what he likes', async () => {
  await signIn()
  await network(false)
  const { users_id } = await ask('/users/post', { name: '沈雨桐', mobile: '13912345678' })
  const { list } = await ask('/card', { page: 1, limit: 30, name: '充3000送500' })
  const paid = jsonText([{ id: 4, money: '3000' }] as const)
  await ask('/users/card/post', { users_id, card_id: list[0]!.id, real_collect: '3000', payment_method: paid as never })
  await ask('/users/adjust', { users_id, field: 'money_reward', add: '18' })

  await start('护肤品', '护手霜')
  const item = (name: string) => screen.locator('.item', { hasText: name })
  await item('护手霜').getByLabel('增加').tap()
  await button('美发造型').tap()
  for (let haircuts = 0; haircuts < 4; haircuts++) await item('精剪设计').getByLabel('增加').tap()
  await button('选择会员').tap()
  await enter(screen.locator('input').first(), '沈雨桐')
  await page.keyboard.press('Enter')
  await screen.locator('.member', { hasText: '沈雨桐' }).tap()
  await toBill()
  // The hand cream is a gift; then 30 off by a coupon, and the reward money.
  await due('184.00')

  await screen.getByText('礼品券').tap()
  await screen.getByRole('checkbox', { name: '护手霜' }).tap()
  await button('确定').tap()
  await due('223.00')
  await screen.getByText('优惠券').tap()
  await screen.getByRole('checkbox', { checked: true }).tap()
  await button('确定').tap()
  await due('253.00')
  // What was refused stays refused when a line changes.
  await screen.getByText('精剪设计').tap()
  await tap(button('高远'), screen.getByLabel('高远提成金额'))
  await screen.getByLabel('增加').tap()
  await button('确定').tap()
  await due('311.00')
  await screen.getByText('使用奖励金').tap()
  await due('329.00')

  // Whoever comes back later gets the best price of then.
  await button('挂单').tap()
  await tap(button('跳过'), home)
  await home.getByText('零散收银').tap()
  await button('取单').tap()
  await tap(screen.getByText('精剪设计'), screen.getByText('确认账单'))
  await due('242.00')
  await screen.getByText('欠款', { exact: true }).tap()
  await enter(screen.getByPlaceholder('请输入欠款金额'), '42')
  await pay('现金')
  expect(await record()).toEqual({
    amounts: ['379.00', '0.00', '200.00'],
    paid: [
      ['现金', '200.00'],
      ['欠款', '42.00'],
    ],
    lines: [
      ['护手霜', '', '', 1, '39.00'],
      ['精剪设计', '', '', 5, '58.00'],
    ],
    earned: [['高远', '43.50']],
  })
  expect(booked).toHaveLength(1)
  expect((await ask('/users/info', { id: users_id })).user).toMatchObject({ money_reward: '0.00', arrears: '42.00', coupon_number: 1 })
})

test('an amount is sold to a member at the rate of his grade', async () => {
  const { list } = await ask('/users', { page: 1, limit: 1, name: '沈雨桐' })
  const levels = await ask('/levelSet/levelList')
  await ask('/users/post', { id: list[0]!.id, level_id: levels.find(({ name }) => name === '金卡会员')!.id })
  await home.getByText('零散收银').tap()
  await enter(screen.getByPlaceholder('选择项目后不可输入'), '100')
  await button('选择会员').tap()
  await enter(screen.locator('input').first(), '沈雨桐')
  await page.keyboard.press('Enter')
  await screen.locator('.member', { hasText: '沈雨桐' }).tap()
  await toBill()
  await due('95.00')
  await pay('微信')
  expect(await record()).toMatchObject({ amounts: ['100.00', '0.00', '95.00'], paid: [['微信', '95.00']] })
})
