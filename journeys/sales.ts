import { expect } from 'vitest'
import { counter } from './counter'
import { enter, type Person } from './person'

/** Three bills: one in parts that stays half owing, one that waits for its customer, one scanned and paid from a phone. */
export async function sellAllDay(cashier: Person, loses: boolean) {
  const { page, screen, signIn, ask } = cashier
  const { home, button, booked, network, tap, start, choose, drink, bill, toBill, due, pay, record, stock, takings } = counter(cashier)

  await signIn()
  await network(loses)
  await expect.poll(takings, { timeout: 30_000 }).not.toBeNaN()
  const before = await takings()
  const tea = await stock('桂花乌龙茶')
  const cream = await stock('护手霜')

  // A drink in two sizes and a haircut by two: half in cash, the rest stays owing.
  await start('茶饮小食', '桂花乌龙茶')
  await drink('桂花乌龙茶', ['中杯'], 1)
  await drink('桂花乌龙茶', ['大杯', '少冰', '加蜂蜜'], 2)
  await choose('美发造型', '精剪设计')
  await screen.locator('.item', { hasText: '精剪设计' }).getByLabel('增加').tap()
  await toBill()
  await due('136.00')
  await screen.getByText('精剪设计').tap()
  for (const name of ['陆子昂', '高远']) await tap(button(name), screen.getByLabel(`${name}提成金额`))
  await screen.locator('.staff', { hasText: '陆子昂' }).getByRole('radio', { name: '是' }).tap()
  await expect.poll(() => screen.getByLabel('陆子昂提成金额').inputValue()).toBe('15.20')
  await button('确定').tap()
  await enter(screen.getByLabel('优惠金额'), '6')
  await due('130.00')
  await screen.getByText('欠款', { exact: true }).tap()
  await enter(screen.getByPlaceholder('请输入欠款金额'), '65')
  await pay('现金')
  expect(await record()).toEqual({
    amounts: ['136.00', '6.00', '65.00'],
    paid: [
      ['现金', '65.00'],
      ['欠款', '65.00'],
    ],
    lines: [
      ['桂花乌龙茶', '中杯', '热、不加糖', 1, '18.00'],
      ['桂花乌龙茶', '大杯', '少冰、加蜂蜜', 2, '25.00'],
      ['精剪设计', '', '', 1, '68.00'],
    ],
    earned: [
      ['陆子昂', '15.20'],
      ['高远', '10.20'],
    ],
  })
  expect(await stock('桂花乌龙茶')).toEqual([tea[0]! - 1, tea[1]! - 2])

  // A bill that waits for its customer.
  await start('茶饮小食', '玫瑰红枣茶')
  await drink('玫瑰红枣茶', ['加蜂蜜'], 1)
  await toBill()
  await screen.getByText('业绩员工', { exact: true }).tap()
  await screen.getByText('苏晴').tap()
  await button('确定').tap()
  await screen.getByText('苏晴 :2.00元').waitFor()
  await button('挂单').tap()
  await enter(screen.getByPlaceholder('请输入挂单备注'), '等人')
  await tap(button('确认'), home)
  await home.getByText('零散收银').tap()
  await button('取单').tap()
  await tap(screen.getByText('备注：等人'), bill)
  await screen.getByText('热、加蜂蜜').waitFor()
  await pay('微信')
  expect(await record()).toEqual({
    amounts: ['25.00', '0.00', '25.00'],
    paid: [['微信', '25.00']],
    lines: [['玫瑰红枣茶', '', '热、加蜂蜜', 1, '25.00']],
    earned: [['苏晴', '2.00']],
  })
  expect((await ask('/stash/list', {})).total).toBe(0)

  // The item by its barcode, the money from the customer's phone.
  const [item] = (await ask('/product', { name: '护手霜' })).list
  await home.getByText('零散收银').tap()
  const scan = async (code: string) => {
    // A scanner at the counter types into whatever has the focus.
    await page.locator('[placeholder=请扫描或输入条码]:focus').waitFor()
    await page.keyboard.type(code)
    await page.getByRole('button', { name: '确认' }).tap()
  }
  await screen.getByLabel('扫码').tap()
  await scan(item!.bar_code)
  await screen.getByText('￥39.00').last().waitFor()
  await toBill()
  await button('扫码收款').tap()
  await scan('28001')
  await tap(button(/^保存/), home)
  expect((await record()).paid).toEqual([['扫码收款', '39.00']])
  expect(await stock('护手霜')).toEqual([cream[0]! - 1])

  expect(new Set(booked).size).toBe(3)
  expect(booked.length).toBe(loses ? 4 : 3)
  await expect.poll(takings).toBe(before + 65 + 25 + 39)
}
