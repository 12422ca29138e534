import { expect, test } from 'vitest'
import { enter, person } from './person'

const { page, screen, url, signIn } = await person()

/** Of somebody at the demo shop's front desk. */
const mobile = '13957100217'

test('what the service refuses, or never hears of, changes nothing', async () => {
  const openPage = async (name: string) => {
    await page.goto(`${url}/#/pages/tabbar/home/personal/iphone/${name}`)
    await page.reload()
  }
  await signIn()
  await openPage('iphone')
  const number = screen.getByPlaceholder('请输入新手机号')
  await enter(number, mobile)
  await page.getByText('手机号已存在，请重新输入').waitFor()
  expect(await number.inputValue()).toBe('')
  await page.route('**/api/checkStoreMobile', route => route.abort())
  await enter(number, '13987654321')
  await page.getByText('网络错误，请检查网络！！！').waitFor()
  expect(await number.inputValue()).toBe('13987654321')

  await page.route('**/api/check/verification', route => route.fulfill({ json: { code: 0, msg: '', data: null } }))
  await openPage('binding')
  await enter(screen.getByPlaceholder('请填写店铺名称'), '新名字')
  await enter(screen.getByPlaceholder('将作为今后的登录账号'), '13987654321')
  await enter(screen.getByPlaceholder('请输入验证码'), '000000')
  await screen.getByRole('button', { name: '确定' }).tap()
  await page.getByText('该账号已绑定手机号').waitFor()
  expect(await page.evaluate(() => localStorage.getItem('account'))).toBe('"demo"')
})
