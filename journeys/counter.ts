// What a cashier does with a bill, whatever the network does.
import { CardSaleKind, PaymentMethodId } from '@velmora/contract/codes'
import { jsonText, type Id, type Money } from '@velmora/contract/wire'
import type { Locator } from 'playwright-core'
import { expect } from 'vitest'
import type { Person } from './person'

export function counter({ page, screen, ask }: Person) {
  const home = page.locator('[data-path="/pages/tabbar/home/index"]')
  const button = (name: string | RegExp) => screen.getByRole('button', { name }).last()

  /** The bills that the service says it has booked, also where its reply gets lost. */
  const booked: Id[] = []

  /** Every post reaches the service; if wanted, the first reply to each path gets lost. */
  async function network(loses: boolean) {
    const lost = new Set<string>()
    await page.unrouteAll({ behavior: 'wait' })
    await page.route('**/api/**', async route => {
      const request = route.request()
      if (request.method() !== 'POST') return route.continue()
      const response = await route.fetch()
      const path = new URL(request.url()).pathname
      if (/(consume\/(fast|all)|car\/payment)$/.test(path)) booked.push((await response.json()).data.id)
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

  // Its title comes before its price, and goes again when that gets lost.
  const bill = screen.locator('.due strong')
  const toBill = () => tap(button('确定'), bill)
  const due = (amount: string) => screen.locator('.due strong', { hasText: amount }).waitFor()

  async function pay(method: string) {
    const methods = screen.getByRole('radiogroup', { name: '收款方式' })
    await tap(button(/^保存/), methods)
    const wanted = methods.getByRole('radio', { name: method })
    if (!(await wanted.isChecked())) await wanted.tap()
    await tap(button('确定'), home)
  }

  /** A member has paid in cash, past the app: for that many of an item, or else for stored value. */
  const topUp = (users_id: Id, money: Money, ...counts: { id: Id; number: number }[]) =>
    ask('/users/card/post1', {
      users_id,
      type: counts.length ? CardSaleKind.counts : CardSaleKind.storedValue,
      money,
      real_collect: money,
      payment_method: jsonText([{ id: PaymentMethodId.cash, money }]),
      ...(counts.length && { product: jsonText(counts) }),
    })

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

  return { home, button, booked, network, tap, start, choose, drink, bill, toBill, due, pay, topUp, record, stock, takings }
}
