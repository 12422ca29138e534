import { expect, test } from 'vitest'
import { counter } from './counter'
import { enter, person } from './person'

const cashier = await person()
const { page, url, screen, signIn, ask } = cashier
const { home, button, network, tap } = counter(cashier)
const field = (label: string) => screen.getByLabel(label, { exact: true })
const item = (name: string) => screen.locator('.item', { hasText: name })
const methods = screen.getByRole('radiogroup', { name: '收款方式' })

test('a new kind of card is made, and sold to somebody who becomes a member by it; replies get lost', async () => {
  await signIn()
  await home.getByText('会员卡设置').tap()
  await button('添加').tap()
  await enter(field('卡项名称:'), '新年护发卡')
  await enter(field('充值金额:'), '600')
  await field('包含项目:').tap()
  // Counts are whole: what follows the point is dropped, lest it become 85.
  await enter(item('洗剪吹').getByPlaceholder('请输入次数'), '8.5')
  await enter(item('洗吹造型').getByPlaceholder('请输入次数'), '2')
  await button('确定').tap()
  await button('保存').tap()
  await screen.getByText('新年护发卡').waitFor()
  await button('返回').tap()

  const before = (await ask('/users')).total
  await network(true)
  await home.getByText('办卡/充值').tap()
  await enter(field('姓名:'), '林知夏')
  await enter(field('手机:'), '13900001234')
  await button('点击选择或新建卡项').tap()
  await tap(screen.getByText('新年护发卡'), screen.getByText('更换'))
  await enter(field('应/实收金额:'), '580')
  await field('售卡员工:').tap()
  await button('苏晴').tap()
  await tap(button('确定'), screen.getByText('创建会员档案'))
  await tap(button(/^保存/), methods)
  await methods.getByRole('radio', { name: '现金' }).tap()
  await tap(button('确定'), screen.getByText('充值成功'))

  const { list, total } = await ask('/users', { name: '13900001234' })
  expect([total, (await ask('/users')).total]).toEqual([1, before + 1])
  expect(list[0]).toMatchObject({ name: '林知夏', users_card_number: 1 })
  expect((await ask('/users/card', { users_id: list[0]!.id })).list).toMatchObject([{ surplus_number: 10 }])
  await tap(button('去扣卡'), page.locator('[data-path*="MemberConsumptiontwo"]'))
})

test('a member tops up his balance, owing a part, and pays counts from it with his password', async () => {
  await network(false)
  const { id } = (await ask('/users', { name: '13900001234' })).list[0]!
  const user = async () => (await ask('/users/info', { id })).user
  async function topUp(what: string, money: string) {
    await page.goto('about:blank')
    await page.goto(`${url}/#/pages/tabbar/home/CardItem/CardItem?id=${id}`)
    await screen.getByRole('radio', { name: what }).tap()
    await enter(field('充值金额:'), money)
  }

  await topUp('充余额', '1000')
  await enter(field('赠送金额:'), '88')
  await field('赠送项目:').tap()
  await item('洗剪吹').getByLabel('增加').tap()
  await button('确定').tap()
  await screen.getByText('欠款', { exact: true }).tap()
  await enter(screen.getByPlaceholder('请输入欠款金额'), '300')
  await button(/^保存/).tap()
  await methods.getByRole('radio', { name: '微信' }).waitFor()
  expect(await methods.getByRole('radio', { name: '余额' }).count()).toBe(0)
  await button('确定').tap()
  await screen.getByText('充值成功').waitFor()
  expect(await user()).toMatchObject({ money: '1088.00', arrears: '300.00' })

  await ask('/users/password', { users_id: id, password: '135790', password_open: 2 })
  await topUp('充次数', '200')
  await field('充次项目:').tap()
  await enter(item('精剪设计').getByPlaceholder('请输入次数'), '3')
  await button('确定').tap()
  await button(/^保存/).tap()
  await methods.getByRole('radio', { name: '余额' }).tap()
  await button('确定').tap()
  await enter(screen.getByPlaceholder('请输入扣卡密码'), '135790')
  await button('确认').tap()
  await screen.getByText('充值成功').waitFor()
  expect(await user()).toMatchObject({ money: '888.00' })
})
