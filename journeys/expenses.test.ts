import { expect, test } from 'vitest'
import { enter, person } from './person'

const { screen, page, signIn, agree } = await person()
const receipt = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNkYAAAAAYAAjCB0C8AAAAASUVORK5CYII=', 'base64')

test('writes down an expense with its receipt, finds it again by its new item, and deletes it', async () => {
  await signIn()
  await screen.getByText('支出管理').tap()
  await screen.getByText('记一笔').tap()
  await screen.getByRole('button', { name: '保存' }).tap()
  await screen.locator('.van-field__error-message').waitFor()

  await screen.getByPlaceholder('请选择项目').tap()
  await screen.getByLabel('添加').tap()
  await enter(screen.getByPlaceholder('输入支出项目'), '绿植租摆')
  await screen.getByRole('button', { name: '保存' }).tap()
  await screen.getByText('绿植租摆').tap()
  await enter(screen.getByPlaceholder('请输入支出金额'), '268.5')
  await screen.getByPlaceholder('请选择支付方式').tap()
  await screen.getByText('现金').tap()
  await screen.getByPlaceholder('请选择经办人').tap()
  await screen.getByText('程蕾').tap()
  const chooser = page.waitForEvent('filechooser')
  await screen.getByLabel('添加图片').tap()
  await (await chooser).setFiles({ name: 'receipt.png', mimeType: 'image/png', buffer: receipt })
  await screen.getByLabel('查看图片').waitFor()
  await screen.getByRole('button', { name: '保存' }).tap()

  const written = screen.locator('.van-cell', { hasText: '绿植租摆' })
  await written.waitFor()
  expect(await written.textContent()).toMatch(/￥268\.50.*程蕾.*现金/)

  await screen.getByText('筛选').tap()
  await screen.getByText('支出项目:').tap()
  await screen.getByText('绿植租摆').tap()
  await screen.getByRole('button', { name: '确定' }).tap()
  await screen.getByText('共1笔').waitFor()
  await written.tap()
  await screen.getByLabel('查看图片').waitFor()
  await screen.getByRole('button', { name: '删除' }).tap()
  await agree()
  await screen.getByText('暂无数据').waitFor()
})
