import { expect, test } from 'vitest'
import { enter, person } from './person'

const { screen, page, url, signIn, ask } = await person()
const button = (name: string) => screen.getByRole('button', { name, exact: true })
const field = (label: string) => screen.locator('.van-field', { hasText: label }).locator('input')

test('opens a branch with somebody who sells there, gives her a new right, closes it again, and works in another one', async () => {
  await signIn()
  await screen.getByText('连锁管理').tap()
  await screen.getByText('分店管理').tap()
  await screen.getByText('悦容·滨江店').waitFor()
  await screen.getByLabel('添加').tap()
  await enter(field('店铺名称'), '悦容·西湖店')
  await enter(field('店铺编号'), '0103')
  await enter(field('联系人'), '沈洁')
  await screen.getByText('所在地区').tap()
  await page.locator('.van-picker__confirm').tap()
  await enter(field('操作员姓名'), '沈洁')
  await enter(field('登录密码'), 'westlake')
  await screen.getByPlaceholder('点击选择').tap()
  await screen.getByText('全选').tap()
  await screen.getByText('办卡/充值').tap()
  await screen.getByText('零散收银').tap()
  await button('确定').tap()
  expect(await field('选择权限').inputValue()).toBe('已选择2项')
  const account = await field('登录账号').inputValue()
  await button('确定').tap()

  await screen.getByText('悦容·西湖店').tap()
  await expect.poll(() => field('所在地区').inputValue()).toBe('北京市东城区')
  expect(await field('登录账号').inputValue()).toBe(account)
  await field('选择权限').tap()
  await screen.getByText('充余额').tap()
  await button('确定').tap()
  expect(await field('选择权限').inputValue()).toBe('已选择3项')
  await button('保存').tap()

  await screen.getByText('悦容·滨江店').waitFor()
  await screen.getByText('悦容·西湖店').tap()
  await button('删除').tap()
  await enter(screen.getByPlaceholder('请输入系统登录密码'), 'journey')
  await button('确认').tap()
  await screen.getByText('悦容·滨江店').waitFor()
  expect(await screen.getByText('悦容·西湖店').count()).toBe(0)
  expect((await ask('/store/admin', { limit: 999 })).list.find(row => row.username === account)).toMatchObject({
    name: '沈洁',
    store: null,
  })

  // It would open without anything to sell.
  await screen.getByText('悦容·滨江店').tap()
  await screen.getByRole('switch', { name: '项目商品互通' }).tap()
  await button('保存').tap()
  await page.getByText(/该店和其他店铺将互相看不到对方的.*项目商品和价格/).waitFor()
  await page.locator('.van-dialog__cancel').tap()
  await button('返回').tap()
  await screen.getByText('店铺管理').waitFor()

  // A bill that is open in another window would be booked in that store.
  const till = await page.context().newPage()
  await till.goto(url)
  await till.getByText('零散收银').tap()
  await till.getByText('消费金额').waitFor()

  await button('返回').tap()
  await screen.getByText('切换店铺').tap()
  await screen.getByText('悦容·滨江店').tap()
  await page.locator('[data-path="/pages/tabbar/home/index"]').waitFor()
  await screen.getByText('悦容·滨江店').waitFor()
  await till.getByText('请核对当前店铺').waitFor()
  await till.locator('.screen:visible').getByText('悦容·滨江店').waitFor()
})
