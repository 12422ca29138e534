import { expect, test } from 'vitest'
import { enter, person } from './person'

const { page, screen, signIn } = await person()

test('goods in two sizes are added, found by the barcode of one, and changed', async () => {
  await signIn()
  await screen.getByText('项目商品', { exact: true }).tap()
  await screen.getByText('添加', { exact: true }).tap()
  await screen.getByText('实物商品').tap()
  await screen.getByText('多规格').tap()
  await enter(screen.getByPlaceholder('请输入商品名称'), '真丝眼罩')

  const add = async (at: number, name: string, values: string[]) => {
    await screen.getByRole('button', { name: /添加.*规格/ }).tap()
    await enter(screen.getByPlaceholder('规格名').nth(at), name)
    for (const value of values) {
      await enter(screen.getByPlaceholder('规格值').nth(at), value)
      await screen.getByLabel('确认添加').nth(at).tap()
    }
  }
  await add(0, '颜色', ['粉', '灰'])
  await add(1, '尺码', ['S', 'M'])
  await enter(screen.getByLabel('批量设置 销售价格'), '68')
  await screen.getByRole('button', { name: '应用' }).tap()
  await enter(screen.getByLabel('灰-M 销售价格'), '72')
  await screen.getByText('灰-M').tap()
  const code = screen.getByPlaceholder('请输入商品条码')
  await enter(code, '6901234500017')
  // As a scanner does.
  await code.press('Enter')
  expect(await code.evaluate(input => input === document.activeElement)).toBe(true)
  await screen.getByLabel('返回').tap()
  await page.getByText('添加项目商品还没有完成，确定离开？').waitFor()
  await page.getByRole('button', { name: '取消' }).tap()
  await screen.getByRole('button', { name: '保存' }).tap()

  await screen.getByText('真丝眼罩').waitFor()
  await screen.getByLabel('扫码').tap()
  await enter(page.getByPlaceholder('请扫描或输入条码'), '6901234500017')
  await page.getByRole('button', { name: '确认' }).tap()
  const found = screen.getByText('￥72.00')
  await found.waitFor()
  expect(await screen.getByRole('heading', { name: '真丝眼罩 灰-M' }).count()).toBe(1)

  await found.tap()
  await enter(screen.getByLabel('灰-M 商品库存'), '5')
  await screen.getByRole('button', { name: '保存' }).tap()
  await screen.getByText('真丝眼罩').tap()
  await expect.poll(() => screen.getByLabel('灰-M 商品库存').inputValue()).toBe('5')
  expect(await screen.getByLabel('粉-S 销售价格').inputValue()).toBe('68.00')
})
