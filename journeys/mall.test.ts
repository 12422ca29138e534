import { expect, test } from 'vitest'
import { enter, person } from './person'

const { screen, page, signIn, ask, play, agree } = await person()

const waiting = (orders: number) => screen.getByRole('button', { name: new RegExp(`待发货订单 *${orders}`) })

test('sends what was ordered, and hands out what is fetched', async () => {
  await signIn()
  const { list } = await ask('/users', { limit: 30 })
  const mobile = list.find(member => /^1\d{10}$/.test(member.mobile))!.mobile
  await play('商城下单', { mobile, name: '护手霜', number: '2', delivery: '快递', address: '滨盛路1505号' })
  const { 订单: fetched } = await play('商城下单', { mobile, name: '玻尿酸补水面膜', number: '2', delivery: '自提' })

  await screen.getByText('微商城').tap()
  await waiting(5).tap()
  const rows = screen.locator('article')
  await rows.first().getByText('发货', { exact: true }).tap()
  await screen.getByText('滨盛路1505号').waitFor()
  await enter(screen.getByPlaceholder('请输入或扫描快递单号'), 'SF100200300')
  await screen.getByPlaceholder('请选择快递公司').tap()
  await screen.getByText('中通快递').tap()
  await screen.getByRole('button', { name: '确定发货' }).tap()
  await agree()
  await expect.poll(() => rows.count()).toBe(4)
  await screen.getByLabel('返回').tap()
  await waiting(4).waitFor()

  // Without a camera the customer reads out his code, once.
  await screen.getByText('核销', { exact: true }).tap()
  const { code } = await ask('/users/order/info', { id: Number(fetched) })
  await enter(screen.getByPlaceholder('订单号|姓名|手机号|核销码|商品'), code)
  await screen.getByText('搜索').tap()
  await expect.poll(() => rows.count()).toBe(1)
  await rows.tap()
  await screen.getByText('点击选择提成员工').tap()
  await screen.getByText('程蕾').tap()
  await screen.getByLabel('减少').tap()
  await screen.getByRole('button', { name: '确定' }).tap()
  await screen.getByText(/程蕾：\d/).waitFor()
  await screen.getByRole('button', { name: '核销' }).tap()
  await agree()
  await page.locator('[data-path="/pages/tabbar/home/MicroMall/MicroMall"]:visible').waitFor()
  expect(await ask('/users/order/info', { id: Number(fetched) })).toMatchObject({
    checked_num: 1,
    order_status: 3,
    order_log: [{ staff: [{ name: '程蕾' }] }],
  })
})
