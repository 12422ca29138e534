import { expect, test } from 'vitest'
import { person } from './person'

const { page, signIn } = await person()

test('the app up to the home screen is a small load', async () => {
  const sizes: number[] = []
  // What is fetched ahead comes after it.
  await page.addInitScript(() => (window.requestIdleCallback = () => 0))
  page.on('response', reply => {
    if (reply.url().endsWith('.js')) sizes.push(Number(reply.headers()['content-length']))
  })
  await signIn()
  await page.getByText('更多功能').waitFor()
  expect(sizes.length).toBeGreaterThan(0)
  expect(sizes.reduce((sum, size) => sum + size)).toBeLessThan(150_000)
  await page.evaluate(() => localStorage.clear())
})

test('a reload keeps the sign-in, and no password lies in plain storage', async () => {
  await signIn()
  await page.reload()
  await page.locator('[data-path="/pages/tabbar/home/index"]').waitFor()
  expect(await page.evaluate(() => localStorage.getItem('passData'))).toBeNull()
})
