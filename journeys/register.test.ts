import { minute } from '@velmora/contract/time'
import { afterAll, expect, test, vi } from 'vitest'
import { enter, person } from './person'

const { page, screen, url, sandbox } = await person()
const mobile = '13912345678'
afterAll(() => void vi.useRealTimers())

/** Misreads the first picture riddle, solves the next, reads the SMS and types its code. */
async function enterCode() {
  const riddle = () => page.waitForResponse(reply => reply.url().endsWith('/api/captcha'))
  const answer = async (text: string) => {
    await enter(screen.getByPlaceholder('请输入图形验证码'), text)
    await screen.getByPlaceholder('请输入图形验证码').press('Enter')
  }
  const first = riddle()
  await screen.getByRole('button', { name: '获取验证码' }).tap()
  await first
  const picture = screen.getByAltText('图形验证码')
  await expect.poll(() => picture.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(300)
  const next = riddle()
  await answer('0')
  const { key } = (await (await next).json()).data
  await answer((await (await sandbox(`captcha/${key}`)).json()).answer)
  await screen.getByText('秒后重发').waitFor()
  const [sms] = (await (await sandbox('messages')).json()).list
  expect(sms.to).toBe(mobile)
  await enter(screen.getByPlaceholder('验证码', { exact: true }), sms.code)
}

test('opens a shop, and gets back into it with a new password', async () => {
  await page.goto(url)
  await screen.getByRole('button', { name: '立即注册' }).tap()
  await enter(screen.getByPlaceholder('店铺名'), '花间美甲')
  await screen.getByPlaceholder('各行业功能不同，请选择所属行业').tap()
  await screen.getByRole('button', { name: '美甲美睫' }).tap()
  await screen.getByRole('button', { name: '确 定' }).tap()
  await enter(screen.getByPlaceholder('手机号'), mobile)
  await enter(screen.getByPlaceholder('请输入密码'), 'flowers')
  await enterCode()
  await screen.getByText('勾选即表示同意').tap()
  await screen.getByPlaceholder('验证码', { exact: true }).press('Enter')
  await page.locator('[data-path="/pages/tabbar/home/index"]').waitFor()

  // No number gets two codes within a minute.
  vi.setSystemTime(Date.now() + minute)
  await page.evaluate(() => localStorage.removeItem('user_token'))
  await page.reload()
  await screen.getByRole('button', { name: '找回密码' }).tap()
  await expect.poll(() => screen.getByPlaceholder('请输入手机号').inputValue()).toBe(mobile)
  await enterCode()
  await enter(screen.getByPlaceholder('请输入密码'), 'gardens')
  await screen.getByPlaceholder('请输入密码').press('Enter')
  await screen.getByPlaceholder('账号/手机号').waitFor()
  await screen.getByText('勾选即表示同意').tap()
  await enter(screen.getByPlaceholder('密码'), 'gardens')
  await screen.getByPlaceholder('密码').press('Enter')
  await page.locator('[data-path="/pages/tabbar/home/index"]').waitFor()
})
