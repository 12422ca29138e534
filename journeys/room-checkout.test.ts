import { jsonText, type Id } from '@velmora/contract/wire'
import { beforeAll, expect, test } from 'vitest'
import { counter } from './counter'
import { enter, person } from './person'

const cashier = await person()
const { page, screen, signIn, ask, reads } = cashier
const { topUp } = counter(cashier)
const button = (name: string | RegExp) => screen.getByRole('button', { name })
const due = (money: string) => screen.locator('.due strong', { hasText: money }).waitFor()
const home = page.locator('[data-path="/pages/tabbar/home/index"]:visible')

let member: Id
let cream: Id
let room: Id
const bills = async () => (await ask('/log/list', { users_id: member })).list

/** She has 100.00 of stored value, a password, and has had two creams for 39.00 in a room. */
beforeAll(async () => {
  await signIn()
  cream = (await ask('/product', { name: '护手霜' })).list[0]!.id
  member = (await ask('/users/post', { name: '周以宁', mobile: '13900007777' })).users_id
  await topUp(member, '100.00')
  await ask('/users/password', { users_id: member, password: '135790', password_open: 2 })
  const { all } = await ask('/room/platform/all', {})
  room = all.flatMap(area => area.room).find(({ name }) => name === '茉莉')!.id
  const rooms = jsonText([{ room_id: room, products: [{ product_id: cream, number: 2 }] }])
  await ask('/room/consume/post', { users_id: member, remark: '押金200', rooms })
})

test('a room is paid with what another phone has added meanwhile, from her balance and with cash', async () => {
  await screen.getByText('房台消费').tap()
  await button('茉莉').tap()
  await button('结账').tap()
  await due('0.00')
  await ask('/room/consume/add/order', { room_id: room, products: jsonText([{ product_id: cream, number: 1 }]) })
  await button('确定').tap()
  await enter(screen.getByPlaceholder('请输入扣卡密码'), '135790')
  await button('确认').tap()
  await reads('账单已变动，请重新结算')
  // What is left on it is not enough for the third.
  await due('39.00')
  // More than there is cannot be taken off.
  await enter(screen.getByPlaceholder('请输入优惠金额'), '40')
  await reads('已超过优惠最大金额')
  await enter(screen.getByPlaceholder('请输入优惠金额'), '2')
  await due('37.00')
  // Whoever adds something finds the bill as he has left it.
  await button('添加项目商品').tap()
  await screen.getByLabel('增加精剪设计').tap()
  await button('选好了').tap()
  await due('95.00')
  await button(/^保存/).tap()
  await screen.getByRole('radio', { name: '现金' }).tap()
  await button('确定').tap()
  await home.waitFor()
  expect((await ask('/users/info', { id: member })).user.money).toBe('22.00')
  expect((await bills())[0]).toMatchObject({ real_collect: '95.00', remark: '押金200' })
  const { all } = await ask('/room/platform/all', {})
  expect(all.flatMap(area => area.room).find(({ id }) => id === room)!.room_consume).toBe(0)
})

test('a hand card is paid by whoever turns out to be a member; one that was closed meanwhile leads back to the floor', async () => {
  const cards = async () => (await ask('/room/handcard/list', { limit: 99 })).list.filter(({ order }) => order).map(card => card.number)
  const [first, second] = (await cards()).slice(-2)
  await screen.getByText('房台消费').tap()
  await button('房台').tap()
  const open = async (number: string) => {
    await screen.locator('article', { hasText: number }).getByText('查看详情').tap()
    await button('结账').tap()
    await due('20.00')
  }
  await open(first!)
  await enter(screen.getByPlaceholder('请输入消费备注'), '靠窗')
  await screen.getByText('选择会员').tap()
  await screen.getByText('13900007777').tap()
  await due('0.00')
  await button('确定').tap()
  await enter(screen.getByPlaceholder('请输入扣卡密码'), '135790')
  await button('确认').tap()
  await home.waitFor()
  expect((await ask('/users/info', { id: member })).user.money).toBe('2.00')
  expect((await bills())[0]).toMatchObject({ use_money: '20.00', remark: '靠窗' })

  await screen.getByText('房台消费').tap()
  await open(second!)
  const { list } = await ask('/room/handcard/list', { search: second })
  await ask('/room/handcard/order', { hand_card_id: list[0]!.id, operate: 'close' })
  await screen.getByText('选择会员').tap()
  await screen.getByText('13900007777').tap()
  await reads('手牌未开牌，或已结账')
  await screen.locator('article', { hasText: second }).getByText('开牌').waitFor()
  expect(await cards()).not.toContain(second)
})
