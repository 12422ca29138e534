import { expect, test } from 'vitest'
import { counter } from './counter'
import { enter, person } from './person'

const cashier = await person()
const { page, screen, signIn } = cashier
const { home, button, network, tap, toBill, due, pay, record } = counter(cashier)

test('a typed amount comes with the offer of the store, unless the customer wants none', async () => {
  await signIn()
  await network(false)
  await home.getByText('零散收银').tap()
  await enter(screen.getByPlaceholder('选择项目后不可输入'), '600')
  // A slow network shows.
  await page.route('**/api/**', async route => {
    await new Promise(resolve => setTimeout(resolve, 800))
    await route.fallback()
  })
  await Promise.all([page.getByRole('progressbar').waitFor(), toBill()])
  await network(false)
  const choose = async (offer: string, left: string) => {
    await screen.getByText('店铺满减').tap()
    await screen.getByRole('radio', { name: '满500减30' }).tap()
    await button('确定').tap()
    await screen.getByText(offer).waitFor()
    await due(left)
  }
  await due('570.00')
  // A push sideways is none to the screen before.
  const finger = await page.context().newCDPSession(page)
  for (const x of [100, 130, 160, 200, 250, 300])
    await finger.send('Input.dispatchTouchEvent', { type: x === 100 ? 'touchStart' : 'touchMove', touchPoints: [{ x, y: 300 }] })
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await choose('不参加优惠', '600.00')
  const discount = screen.getByLabel('优惠金额')
  await enter(discount, '580')
  // The keyboard takes the lower half, and the bar at the foot comes up with it.
  const { width, height } = page.viewportSize()!
  await page.setViewportSize({ width, height: 450 })
  const seen = (field: Element) => {
    field.scrollIntoView({ block: 'nearest' })
    const { x, y, height } = field.getBoundingClientRect()
    return document.elementFromPoint(x + 20, y + height / 2) === field
  }
  expect(await discount.evaluate(seen)).toBe(true)
  await page.setViewportSize({ width, height })
  await due('20.00')
  await choose('满500减30', '0.00')
  expect(await discount.inputValue()).toBe('570.00')
  // 999 is refused: what is typed on takes the place of the 0 that stands then.
  await enter(discount, '99920')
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
