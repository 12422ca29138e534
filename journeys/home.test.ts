import { expect, test } from 'vitest'
import { person } from './person'

const { page, screen, url, signIn } = await person()

const home = page.locator('[data-path="/pages/tabbar/home/index"]')
const tab = (name: string) => home.getByRole('button', { name }).last()

test('sees the takings, opens and leaves every function, and signs out remembered', async () => {
  await signIn()
  // Before the shop opens there are none.
  await home.locator('.amount', { hasText: /^\d+\.\d\d$/ }).waitFor()
  await home.getByLabel('隐藏金额').tap()
  expect(await home.locator('.amount').textContent()).toBe('*')
  await home.getByLabel('显示金额').tap()

  const functions = home.locator('main nav button')
  expect(await functions.count()).toBe(16)
  for (let at = 0; at < 16; at++) {
    await functions.nth(at).tap()
    await home.waitFor({ state: 'hidden' })
    await page.goBack()
    await home.waitFor()
  }

  // An address that is typed opens its screen above the others, and again after a reload.
  const units = page.locator('[data-path="/pages/tabbar/home/additem/Company"]')
  await page.goto(`${url}/#/pages/tabbar/home/additem/Company?type=1`)
  await units.waitFor()
  await page.reload()
  await units.waitFor()
  await page.goto(`${url}/#/pages/tabbar/home/personal/qrcode`)
  await screen.getByText('本店专属二维码').waitFor()
  await page.goBack()
  await units.waitFor()
  await page.goBack()
  await home.waitFor()

  // With a mouse, as on a computer at the counter.
  await home.getByText('联系客服').click()
  await screen.getByText('复制微信号').waitFor()
  await page.goBack()

  await tab('统计').tap()
  await home.getByText('经营概况(元)').waitFor()
  await home.getByText('利润统计').tap()
  await home.waitFor({ state: 'hidden' })
  await page.goBack()
  await tab('库存').tap()
  await home.getByText('采购入库').waitFor()
  await tab('商城').tap()
  await home.getByText('美容院毛巾').first().waitFor()

  const ApiToken = await page.evaluate(() => JSON.parse(localStorage.user_token))
  await tab('我的').tap()
  await home.getByText('退出登录').tap()
  await page.getByRole('button', { name: '确认' }).tap()
  await page.locator('[data-path="/pages/login/login"]').waitFor()
  expect(await screen.getByPlaceholder('账号/手机号').inputValue()).toBe('demo')
  expect(await page.evaluate(() => Object.keys(localStorage).toSorted())).toEqual(['account', 'pass'])
  const ask = async () => (await page.request.post(`${url}/api/menu/tree`, { headers: { ApiToken } })).json()
  await expect.poll(ask).toMatchObject({ code: -999 })
})
