import { expect, test } from 'vitest'
import { person } from './person'

const { page, signIn } = await person()

test('signs in, stays signed in after a reload, and is remembered', async () => {
  await signIn()
  await page.reload()
  await page.locator('[data-path="/pages/tabbar/home/index"]').waitFor()
  expect(await page.evaluate(() => localStorage.getItem('passData'))).toBeNull()
})
