import { expect, test } from 'vitest'
import { person } from './person'

const { page, screen, url, sandboxKey, signIn } = await person()
const mobile = '13912345678'

const sandbox = async (path: string) =>
  (await page.request.get(`${url}/sandbox/${path}`, { headers: { 'sandbox-key': sandboxKey } })).json()

/** Solves the picture riddle, reads the SMS and types its code. */
async function enterCode() {
  const riddle = page.waitForResponse(reply => reply.url().endsWith('/api/captcha'))
  await screen.getByRole('button', { name: '获取验证码' }).tap()
  const { key } = (await (await riddle).json()).data
  await screen.getByPlaceholder('请输入图形验证码').fill((await sandbox(`captcha/${key}`)).answer)
  await screen.getByPlaceholder('请输入图形验证码').press('Enter')
  await screen.getByText('秒后重发').waitFor()
  const [sms] = (await sandbox('messages')).list
  expect(sms.to).toBe(mobile)
  await screen.getByPlaceholder('验证码', { exact: true }).fill(sms.code)
}

test('opens a shop, and gets back into it with a new password', async () => {
  await page.goto(url)
  await screen.getByRole('button', { name: '立即注册' }).tap()
  await screen.getByPlaceholder('店铺名').fill('花间美甲')
  await screen.getByPlaceholder('各行业功能不同，请选择所属行业').tap()
  await screen.getByRole('button', { name: '美甲美睫' }).tap()
  await screen.getByRole('button', { name: '确 定' }).tap()
  await screen.getByPlaceholder('手机号').fill(mobile)
  await screen.getByPlaceholder('请输入密码').fill('flowers')
  await enterCode()
  await screen.getByText('勾选即表示同意').tap()
  await screen.getByRole('button', { name: '注册并登录' }).tap()
  await page.locator('[data-path="/pages/tabbar/home/index"]').waitFor()

  await page.evaluate(() => localStorage.removeItem('user_token'))
  await page.reload()
  await screen.getByRole('button', { name: '找回密码' }).tap()
  await expect.poll(() => screen.getByPlaceholder('请输入手机号').inputValue()).toBe(mobile)
  await enterCode()
  await screen.getByPlaceholder('请输入密码').fill('gardens')
  await screen.getByRole('button', { name: '确定' }).tap()
  await screen.getByPlaceholder('账号/手机号').waitFor()
  await screen.getByPlaceholder('密码').fill('gardens')
  await screen.getByText('勾选即表示同意').tap()
  await screen.getByRole('button', { name: '登 录' }).tap()
  await page.locator('[data-path="/pages/tabbar/home/index"]').waitFor()
})

test('what the service refuses, or never hears of, changes nothing', async () => {
  const openPage = async (name: string) => {
    await page.goto(`${url}/#/pages/tabbar/home/personal/iphone/${name}`)
    await page.reload()
  }
  await page.evaluate(() => localStorage.clear())
  await signIn()
  await openPage('iphone')
  const number = screen.getByPlaceholder('请输入新手机号')
  await number.fill(mobile)
  await page.getByText('手机号已存在，请重新输入').waitFor()
  expect(await number.inputValue()).toBe('')
  await page.route('**/api/checkStoreMobile', route => route.abort())
  await number.fill('13987654321')
  await page.getByText('网络错误，请检查网络！！！').waitFor()
  expect(await number.inputValue()).toBe('13987654321')

  await page.route('**/api/check/verification', route => route.fulfill({ json: { code: 0, msg: '', data: null } }))
  await openPage('binding')
  await screen.getByPlaceholder('请填写店铺名称').fill('新名字')
  await screen.getByPlaceholder('将作为今后的登录账号').fill('13987654321')
  await screen.getByPlaceholder('请输入验证码').fill('000000')
  await screen.getByRole('button', { name: '确定' }).tap()
  await page.getByText('验证码错误或已过期').waitFor()
  expect(await page.evaluate(() => localStorage.getItem('account'))).toBe('"demo"')
})

test('shows a text of somebody else without letting it act', async () => {
  const content =
    '<p onclick="steal()">第一条<o:p>&nbsp;</o:p></p><img src="/none" onerror="document.title = 1"><script>document.title = 2</script>'
  await page.route('**/api/agreement', route => route.fulfill({ json: { code: 0, msg: '', data: { content } } }))
  await page.evaluate(() => localStorage.removeItem('user_token'))
  await page.reload()
  await screen.getByRole('button', { name: '《用户服务协议》' }).tap()
  await screen.getByText('第一条').waitFor()
  expect(await screen.locator('.rich').innerHTML()).toBe('<p>第一条 </p><img src="/none">')
  expect(await page.title()).toBe('Velmora')
})

test('offers the new build when the service no longer has a part of this one', async () => {
  await page.evaluate(() => localStorage.clear())
  await page.goto(url)
  await page.route('**/assets/register-*.js', route => route.fulfill({ status: 404 }))
  await page.route(`${url}/`, route => route.fulfill({ body: 'another build' }))
  await screen.getByRole('button', { name: '立即注册' }).tap()
  await page.getByText('新版本已就绪，刷新后即可使用').waitFor()
})
