import { expect, test } from 'vitest'
import { counter } from './counter'
import { person } from './person'

const cashier = await person()

test('a receipt comes out although the printer drops the line, and the bill is booked once', async () => {
  const { page, sandbox, screen, signIn, ask } = cashier
  const { home, button, booked, network, tap, start, toBill } = counter(cashier)
  await signIn()
  await network(false)
  const { id: store } = (await ask('/store/info', {})).info
  const printer = (path = '', sent?: object) => sandbox(`printers/${store}${path}`, sent)

  async function sell() {
    await start('美发造型', '精剪设计')
    await screen.locator('.item', { hasText: '精剪设计' }).getByLabel('增加').tap()
    await toBill()
    const ticket = screen.getByRole('checkbox', { name: '打印小票' })
    if (!(await ticket.isChecked())) await ticket.tap()
    const methods = screen.getByRole('radiogroup', { name: '收款方式' })
    await tap(button(/^保存/), methods)
    await methods.getByRole('radio', { name: '现金' }).tap()
    await button('确定').tap()
  }
  /** What the newest paper says, line by line. */
  async function paper() {
    const { papers } = (await (await printer()).json()) as { papers: { id: number }[] }
    const picture = await (await printer(`/${papers[0]!.id}`)).text()
    return { count: papers.length, lines: [...picture.matchAll(/<text[^>]*>([^<]*)/g)].map(([, text]) => text) }
  }

  // The first time somebody picks the printer. It loses the line halfway.
  await sell()
  await screen.getByRole('radio', { name: '模拟打印机 58mm' }).tap()
  await printer('', { state: 'drop' })
  await button('确认').tap()
  const again = page.getByRole('button', { name: '继续链接' })
  await again.waitFor({ timeout: 40_000 })
  await again.tap()
  // It may have been found again before anybody asked.
  const goesOn = page.getByRole('dialog').filter({ hasText: '是否继续打印' }).getByRole('button', { name: '确认' })
  await expect.poll(async () => (await goesOn.isVisible()) || (await home.isVisible()), { timeout: 40_000 }).toBe(true)
  if (await goesOn.isVisible()) await goesOn.tap()
  await home.waitFor({ timeout: 40_000 })
  const printed = await paper()
  expect(printed.count).toBe(2)
  expect(printed.lines).toEqual(expect.arrayContaining(['悦容美容养生馆', '精剪设计168.00', '实付现金:68.00元', '支付方式:现金、']))

  // The next morning it connects by itself.
  await page.reload()
  await home.waitFor()
  await sell()
  await home.waitFor({ timeout: 40_000 })
  expect((await paper()).count).toBe(3)
  expect([booked.length, new Set(booked).size]).toEqual([2, 2])
}, 180_000)
