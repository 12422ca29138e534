import type { Id } from '@velmora/contract/wire'
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { person } from './person'

const { page, screen, signIn, ask } = await person()

const home = page.locator('[data-path="/pages/tabbar/home/index"]')
const button = (name: string | RegExp) => screen.getByRole('button', { name }).last()

/** The bills that the service says it has booked, also where its reply gets lost. */
const booked: Id[] = []

/** Every post reaches the service; if wanted, the first reply to each path gets lost. */
async function network(loses: boolean) {
  const lost = new Set<string>()
  await page.unrouteAll()
  await page.route('**/api/**', async route => {
    const request = route.request()
    if (request.method() !== 'POST') return route.continue()
    const response = await route.fetch()
    const path = new URL(request.url()).pathname
    if (path.endsWith('/consume/fast')) booked.push((await response.json()).data.id)
    if (!loses || lost.has(path)) return route.fulfill({ response })
    lost.add(path)
    await route.abort()
  })
}

/** Taps again while nothing happens, as one does after a message about the network. */
async function tap(target: Locator, until: Locator) {
  const poll = async () => {
    if (!(await until.isVisible())) await target.tap({ timeout: 1000 }).catch(() => {})
    await until.waitFor({ timeout: 1500 }).catch(() => {})
    return until.isVisible()
  }
  await expect.poll(poll, { timeout: 20_000 }).toBe(true)
}

async function start(category: string, item: string) {
  await home.getByText('零散收银').tap()
  await choose(category, item)
}

async function choose(category: string, item: string) {
  await button(category).tap()
  await screen.locator('.item', { hasText: item }).first().waitFor()
}

async function drink(item: string, choices: string[], count: number) {
  const popup = screen.locator('.popup')
  await tap(screen.locator('.item', { hasText: item }).getByText('选规格'), popup)
  for (const choice of choices) await popup.getByRole('radio', { name: choice }).tap()
  for (let more = count; more > 1; more--) await popup.getByLabel('增加').tap()
  await popup.getByRole('button', { name: '确定' }).tap()
  await popup.waitFor({ state: 'hidden' })
}

const bill = screen.getByText('确认账单')
const toBill = () => tap(button('确定'), bill)
const due = (amount: string) => screen.locator('.due strong', { hasText: amount }).waitFor()

async function pay(method: string) {
  const methods = screen.getByRole('radiogroup', { name: '收款方式' })
  await tap(button(/^保存/), methods)
  const wanted = methods.getByRole('radio', { name: method })
  if (!(await wanted.isChecked())) await wanted.tap()
  await tap(button('确定'), home)
}

const record = async () => {
  const { real_collect, money, discount, pay_method, product, commission } = await ask('/log/infoPc', { id: booked.at(-1)! })
  return {
    amounts: [money, discount, real_collect],
    paid: pay_method.map(line => [line.payment_method, line.money]),
    lines: product.map(line => [line.product.name, line.product.attr_name, line.addons, Number(line.use_number), line.new_product_price]),
    earned: commission.map(one => [one.name, one.total_money]),
  }
}
const stock = async (name: string) => (await ask('/product', { name })).list.map(item => item.stock)
const takings = async () => Number((await home.locator('.amount').textContent()) ?? NaN)

test.each([
  ['on a good day', false],
  ['when the network loses the first reply to everything', true],
])(
  'a cashier sells, puts aside and scans %s',
  async (_, loses) => {
    if (!loses) await signIn()
    await network(loses)
    await expect.poll(takings).not.toBeNaN()
    const before = await takings()
    const tea = await stock('桂花乌龙茶')
    const cream = await stock('护手霜')
    booked.length = 0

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
    await screen.getByLabel('优惠金额').fill('6')
    await due('130.00')
    await screen.getByText('欠款', { exact: true }).tap()
    await screen.getByPlaceholder('请输入欠款金额').fill('65')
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
    await screen.getByPlaceholder('请输入挂单备注').fill('等人')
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
  },
  180_000,
)

test('a typed amount comes with the offer of the store, unless the customer wants none', async () => {
  await network(false)
  await home.getByText('零散收银').tap()
  await screen.getByPlaceholder('选择项目后不可输入').fill('600')
  await toBill()
  const choose = async (offer: string, left: string) => {
    await screen.getByText('店铺满减').tap()
    await screen.getByRole('radio', { name: '满500减30' }).tap()
    await button('确定').tap()
    await screen.getByText(offer).waitFor()
    await due(left)
  }
  await due('570.00')
  await choose('不参加优惠', '600.00')
  await screen.getByLabel('优惠金额').fill('580')
  await due('20.00')
  await choose('满500减30', '0.00')
  expect(await screen.getByLabel('优惠金额').inputValue()).toBe('570.00')
  await screen.getByLabel('优惠金额').fill('20')
  await screen.getByText('业绩员工', { exact: true }).tap()
  await tap(button('高远'), screen.getByLabel('高远提成金额'))
  await expect.poll(() => screen.getByLabel('高远提成金额').inputValue()).toBe('60.00')
  await button('确定').tap()
  await pay('支付宝')
  expect(await record()).toEqual({
    amounts: ['600.00', '20.00', '550.00'],
    paid: [['支付宝', '550.00']],
    lines: [],
    earned: [['高远', '60.00']],
  })
})
