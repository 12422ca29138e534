import { expect, test } from 'vitest'
import { enter, person } from './person'

const { page, screen, signIn } = await person()

test('takes on a new employee, in a position that the shop did not have, and changes his number', async () => {
  await signIn()
  await screen.getByText('员工管理').tap()
  await screen.getByText('程蕾').waitFor()
  await screen.getByText('添加', { exact: true }).tap()
  await screen.getByRole('button', { name: '确定' }).tap()
  await screen.getByText('请输入正确手机号码').waitFor()

  await enter(screen.getByPlaceholder('请输入姓名'), '宋佳')
  await enter(screen.getByPlaceholder('请输入手机号'), '13900001234')
  await screen.getByPlaceholder('请选择岗位').tap()
  await screen.getByText('添加', { exact: true }).tap()
  await enter(screen.getByPlaceholder('请输入岗位名称'), '美甲师')
  await screen.getByRole('button', { name: '保存' }).tap()
  await screen.getByText('选择岗位').waitFor()
  await screen.getByText('美甲师').tap()
  await screen.getByRole('button', { name: '确定' }).tap()

  const hired = screen.locator('.van-cell', { hasText: '宋佳' })
  await hired.waitFor()
  expect(await hired.textContent()).toContain('美甲师')
  expect(await page.locator('.screen').count()).toBe(2)

  await hired.tap()
  await screen.getByRole('button', { name: '编辑' }).tap()
  await expect.poll(() => screen.getByPlaceholder('请输入手机号').inputValue()).toBe('13900001234')
  await enter(screen.getByPlaceholder('请输入手机号'), '13900005678')
  await screen.getByRole('button', { name: '保存' }).tap()
  await screen.getByText('13900005678').waitFor()
  await screen.getByRole('button', { name: '返回' }).tap()
  await hired.getByText('13900005678').waitFor()
})
