import type { Request } from 'playwright-core'
import { expect, test } from 'vitest'
import { person } from './person'

const { page, url, signIn, comeBack } = await person()

test('the app up to the signed-in home screen is a small load', async () => {
  await signIn()
  const phone = await page.context().newCDPSession(page)
  await phone.send('Network.clearBrowserCache')
  // What is fetched ahead comes after it, and pictures are the shop's own.
  await page.addInitScript(() => (window.requestIdleCallback = () => 0))
  await page.goto('about:blank')
  const asked: Request[] = []
  page.on('request', request => request.resourceType() !== 'image' && asked.push(request))
  await page.goto(url)
  await page.getByText('更多功能').waitFor()

  expect(asked.length).toBeLessThanOrEqual(10)
  // The event stream stays open.
  const sizes = await Promise.all(asked.filter(request => !request.url().endsWith('/events')).map(request => request.sizes()))
  expect(sizes.reduce((sum, { responseBodySize }) => sum + responseBodySize, 0)).toBeLessThan(110_000)
  await page.evaluate(() => localStorage.clear())
})

test('a reload keeps the sign-in, and no password lies in plain storage', async () => {
  await signIn()
  await page.reload()
  await page.locator('[data-path="/pages/tabbar/home/index"]').waitFor()
  expect(await page.evaluate(() => localStorage.getItem('passData'))).toBeNull()
})

test('whoever looks up his password in another app finds what he had typed', async () => {
  await page.evaluate(() => localStorage.removeItem('user_token'))
  await page.reload()
  const account = page.getByPlaceholder('账号/手机号')
  expect(await account.inputValue()).toBe('demo')
  await account.fill('chenglei')
  await comeBack()
  expect(await account.inputValue()).toBe('chenglei')
})
