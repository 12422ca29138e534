import { expect, test } from 'vitest'
import { counter } from './counter'
import { person } from './person'

const cashier = await person({ timezoneId: 'America/Los_Angeles' })
const { page, screen, signIn, ask } = cashier

test('a phone in another time zone, whose clock is wrong by hours, works by the time of the shop', async () => {
  await page.clock.setSystemTime(Date.now() - 5 * 3_600_000)
  await signIn()
  const { home, start, booked, network, toBill, pay } = counter(cashier)
  await network(false)
  await start('美发造型', '精剪设计')
  await screen.locator('.item', { hasText: '精剪设计' }).getByLabel('增加').tap()
  await toBill()
  const shown = await screen.getByLabel('销售日期').inputValue()
  const now = new Date().toLocaleString('sv-SE', { timeZone: 'Asia/Shanghai' })
  await pay('现金')
  const { created_at } = await ask('/log/infoPc', { id: booked[0]! })
  for (const time of [shown, created_at]) expect(Math.abs(Date.parse(time) - Date.parse(now))).toBeLessThan(60_000)

  await home.getByRole('button', { name: '我的' }).last().tap()
  await home.getByText('门店资料').tap()
  const hours = async () => [await screen.getByLabel('上班时间').inputValue(), await screen.getByLabel('下班时间').inputValue()]
  await expect.poll(hours).toEqual(['09:30', '21:00'])
  await screen.getByRole('button', { name: '保存' }).tap()
  await home.waitFor()
  await home.getByText('门店资料').tap()
  await expect.poll(hours).toEqual(['09:30', '21:00'])
})
