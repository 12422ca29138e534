import type { Id } from '@velmora/contract/wire'
import { beforeAll, expect, test } from 'vitest'
import { counter } from './counter'
import { enter, person } from './person'

const cashier = await person()
const { page, screen, signIn, ask } = cashier
const { home, button, network, tap, topUp } = counter(cashier)

let id: Id
let cut: Id
const member = async () => (await ask('/users/info', { id })).user
const bills = async () =>
  (await ask('/log/list', { users_id: id })).list.map(({ type, use_money, real_collect }) => [type, use_money, real_collect])

/** She has paid for three haircuts and for 100.00 of stored value, and has a password. */
beforeAll(async () => {
  await signIn()
  cut = (await ask('/product', { name: '洗剪吹' })).list[0]!.id
  id = (await ask('/users/post', { name: '周以宁', mobile: '13900007777' })).users_id
  await topUp(id, '240.00', { id: cut, number: 3 })
  await topUp(id, '100.00')
  await ask('/users/password', { users_id: id, password: '135790', password_open: 2 })
})

test('a haircut comes off her card once, though the first reply to everything gets lost', async () => {
  const before = (await bills()).length
  await network(true)
  await home.getByText('扣卡结账').tap()
  await enter(screen.getByPlaceholder('请输入关键字'), '周以宁')
  await screen.getByText('搜索').tap()
  await tap(screen.getByText('13900007777'), screen.getByText('选择卡项'))
  await tap(screen.getByText('洗剪吹3次'), screen.getByText('会员扣卡'))
  await tap(button('重新加载'), screen.locator('.item'))
  await screen.locator('.item').getByLabel('增加').tap()
  await tap(button('确定'), screen.getByText('验证扣卡密码'))
  await enter(screen.getByPlaceholder('请输入扣卡密码'), '135790')
  await button('确认').tap()
  await screen.getByText('验证扣卡密码').waitFor({ state: 'hidden' })
  await tap(button('确定'), home)
  const { list } = await ask('/users/card', { users_id: id })
  expect(list.find(({ card_type }) => card_type === 1)!.surplus_number).toBe(2)
  expect((await bills()).length).toBe(before + 1)
})

test('what her balance does not pay is paid with cash, and the way leads back to her page', async () => {
  await network(false)
  await ask('/users/post', { id, is_autograph: 2 })
  await page.goto('about:blank')
  await page.goto(`${cashier.url}/#/pages/tabbar/home/MemberConsumption/MemberDetails?id=${id}`)
  await button('扣卡结账').tap()
  await screen.getByText('名称：储值卡').tap()
  await enter(screen.getByPlaceholder('选择项目后不可输入'), '130')
  // Whoever looks at the cards again need not type it again.
  await screen.getByText('消费卡项').tap()
  await screen.getByText('名称：储值卡').tap()
  await button('确定').tap()
  await page.getByRole('button', { name: '我知道了' }).tap()
  await screen.locator('.due strong', { hasText: '30.00' }).waitFor()
  // What she tops up meanwhile pays, too.
  await button('历史记录').tap()
  await topUp(id, '10.00')
  const before = await bills()
  await page.goBack()
  await screen.locator('.due strong', { hasText: '20.00' }).waitFor()
  await button('确定').tap()
  await enter(screen.getByPlaceholder('请输入扣卡密码'), '135790')
  await button('确认').tap()
  // She signs at the second time of asking.
  const pad = screen.locator('canvas')
  await pad.locator('..').getByRole('button', { name: '取消' }).tap()
  await pad.waitFor({ state: 'hidden' })
  await tap(button('确定'), pad)
  await pad.click()
  await pad.locator('..').getByRole('button', { name: '确定' }).tap()
  await screen.getByAltText('会员签名').waitFor()
  await tap(button('确定'), screen.getByRole('radio', { name: '现金' }))
  await screen.getByRole('radio', { name: '现金' }).tap()
  await button('确定').tap()
  await screen.getByText('查看/编辑').waitFor()
  expect(await member()).toMatchObject({ money: '0.00', consume: '210.00' })
  expect(await bills()).toEqual([[3, '110.00', '20.00'], ...before])
  const [{ id: bill } = { id: 0 }] = (await ask('/log/list', { users_id: id })).list
  expect((await ask('/log/infoPc', { id: bill })).autograph).toMatch(/^data:image\/png;base64,.{500}/)
})
