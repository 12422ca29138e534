import { expect, test } from 'vitest'
import { enter, person } from './person'

const { page, screen, signIn } = await person()

const button = (name: string) => screen.getByRole('button', { name, exact: true })

test('a number that is known leads to its member, who is not added twice', async () => {
  await signIn()
  await screen.getByText('会员管理').tap()
  const known = screen.locator('.member').first()
  const phone = (await known.textContent())!.match(/1\d{10}/)![0]
  const name = await known.locator('.name').textContent()
  await button('添加会员').tap()
  await enter(screen.getByPlaceholder('请输入手机号'), phone)
  const question = page.getByText('此客户档案已存在，点确定可直接进行充值办卡')
  expect(await question.textContent()).toContain(name)
  await page.getByRole('button', { name: '取消' }).tap()
  expect(await screen.getByPlaceholder('请输入手机号').inputValue()).toBe('')
})
