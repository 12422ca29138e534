import { expect, test } from 'vitest'
import { counter } from './counter'
import { person } from './person'

const cashier = await person()

test('a receipt comes out although the printer drops the line, as often as it is wanted, and the bill is booked once', async () => {
  const { page, url, sandbox, screen, signIn, ask, reads } = cashier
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
  const sold = await paper()
  expect(sold.count).toBe(3)
  expect([booked.length, new Set(booked).size]).toEqual([2, 2])

  // Printed again from the records, it says the same.
  const printAgain = async () => {
    await page.goto(`${url}/#/pages/tabbar/home/Chainmanagement/buckleCardRecord?id=${booked.at(-1)}`)
    await page.reload()
    await button('打印').tap()
    await home.waitFor({ timeout: 40_000 })
  }
  await printAgain()
  expect(await paper()).toEqual({ ...sold, count: 4 })

  // On wider paper it takes all of the width.
  await page.goto(`${url}/#/pages/tabbar/home/Chainmanagement/printSettings`)
  await page.reload()
  await screen.getByText('小票规格').tap()
  await screen.getByText('80mm').tap()
  await reads('操作成功')
  await printAgain()
  expect((await paper()).lines.join('')).toContain('-'.repeat(48))
}, 180_000)
