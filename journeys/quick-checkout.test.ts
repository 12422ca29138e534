import { expect, test } from 'vitest'
import { counter } from './counter'
import { enter, person } from './person'

const cashier = await person()
const { page, url, screen, signIn, ask } = cashier
const { home, button, booked, network, tap, toBill, due, record } = counter(cashier)

test('an amount is reckoned and paid once, though every first reply gets lost', async () => {
  await signIn()
  await network(true)
  await home.getByText('快速收银').tap()
  const sheet = screen.getByText('收银合计：')
  const reckon = async (keys: string) => {
    for (const key of keys) await screen.getByRole('button', { name: key, exact: true }).tap()
    await tap(button('收款'), sheet)
  }
  await reckon('500+120×2')
  await screen.getByText('￥710.00').waitFor()
  await screen.getByText('店铺满减').tap()
  await screen.getByRole('radio', { name: '满500减30' }).tap()
  await button('确定').tap()
  await screen.getByText('不参加满减').waitFor()
  await enter(screen.getByPlaceholder('请输入优惠金额'), '40')
  await screen.getByRole('radio', { name: '现金' }).tap()
  await tap(button(/^保存/), home)
  expect(await record()).toMatchObject({ amounts: ['740.00', '40.00', '700.00'], paid: [['现金', '700.00']], lines: [] })

  // The next customer pays from his phone.
  await home.getByText('快速收银').tap()
  await reckon('88')
  const code = page.locator('[placeholder=请扫描或输入条码]:focus')
  await tap(button('扫码收款'), code)
  // The back key answers the question, so that it can be asked again.
  await page.goBack()
  await code.waitFor({ state: 'hidden' })
  // Tapped twice in a hurry, it is as ready for the scanner.
  const { x, y } = (await button('扫码收款').boundingBox())!
  for (const _ of 'ab') await page.touchscreen.tap(x + 20, y + 20)
  await code.waitFor()
  await page.keyboard.type('28001')
  const bill = '**/consume/fast'
  await page.route(bill, route => route.abort())
  await page.getByRole('button', { name: '确认' }).tap()
  await tap(button(/^保存/), screen.getByText('已扫码收款'))
  // The back key closes the bill; whoever leaves altogether is told that the customer has paid.
  await page.goBack()
  await sheet.waitFor({ state: 'hidden' })
  await page.goBack()
  await page.getByText('顾客已付款').waitFor()
  await page.getByRole('button', { name: '取消' }).tap()
  await tap(button('收款'), sheet)
  await page.unroute(bill)
  await tap(button(/^保存/), home)
  expect((await record()).paid).toEqual([['扫码收款', '88.00']])
  expect(new Set(booked).size).toBe(2)
})

test('a newcomer is added and buys at once', async () => {
  await network(false)
  await page.goto('about:blank')
  await page.goto(`${url}/#/pages/tabbar/home/Individualconsumption/Individualconsumption?searchName=王小明`)
  const picker = page.locator('[data-path$=IndividualconsumptionCardto]')
  await tap(button('保存并结账'), picker.getByText('王小明'))
  await screen.locator('.item', { hasText: '精剪设计' }).getByLabel('增加').tap()
  await toBill()
  // He pays what members do.
  await due('58.00')
  await tap(button(/^保存/), screen.getByRole('radiogroup', { name: '收款方式' }))
  await tap(button('确定'), home)
  expect(await record()).toMatchObject({ amounts: ['68.00', '0.00', '58.00'], lines: [['精剪设计', '', '', 1, '58.00']] })
  expect((await ask('/log/infoPc', { id: booked.at(-1)! })).user?.name).toBe('王小明')
})
