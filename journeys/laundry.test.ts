import { expect, test } from 'vitest'
import { counter } from './counter'
import { enter, person } from './person'

const cashier = await person()
const { page, screen, signIn, ask } = cashier
const { home, button, network, tap, topUp, due } = counter(cashier)

test('clothes are taken in, described, washed first, paid when they are picked up, and handed back', async () => {
  await signIn()
  await ask('/industry/update', { id: 14 })
  await page.reload()
  await home.getByText('收衣').tap()
  const search = screen.getByPlaceholder('请输入商品名称或编码')
  await enter(search, '精剪')
  await search.press('Enter')
  await expect.poll(() => screen.locator('.item').count()).toBe(1)
  await screen.getByLabel('增加').first().tap()
  await screen.getByLabel('减少').first().waitFor()
  await tap(button('确定'), screen.getByText('订单金额'))

  const row = (name: string) => screen.getByText(name, { exact: true }).first()
  const word = (name: string) => screen.getByRole('button', { name, exact: true })
  await tap(row('瑕疵'), word('左胸'))
  for (const name of ['左胸', '污渍', '左袖', '破洞']) await word(name).tap()
  await button('确定').first().tap()
  await screen.getByText('左胸:污渍 左袖:破洞').waitFor()
  await tap(row('附加服务'), screen.getByText('加急'))
  await screen.getByText('加急').tap()
  await button('确认').last().tap()
  await screen.getByText('附加费').waitFor()
  await tap(row('手工上挂'), word('20'))
  await word('20').tap()
  await enter(screen.locator('.van-collapse-item').first().locator('input').first(), '50')
  await row('订单金额').tap()
  await due('65.00')

  // Another one was in the bag: what was noted of the first stays, and a tap too many does not lose it.
  await screen.getByLabel('返回').tap()
  await tap(screen.getByLabel('返回'), page.getByText('收衣还没有完成，确定离开？'))
  await page.getByRole('button', { name: '取消' }).tap()
  await screen.getByLabel('增加').first().tap()
  await tap(button('确定'), screen.getByText('订单金额'))
  await due('133.00')
  await screen.locator('.van-collapse-item').first().tap()
  await screen.getByText('左胸:污渍 左袖:破洞').waitFor()

  // Whoever pays after all when no answer came does not leave his clothes twice.
  await network(true)
  await button('先洗后付').tap()
  await page.getByText('网络错误').waitFor()
  await network(false)
  await button(/^保存/).tap()
  await tap(page.getByRole('button', { name: '确认' }), home)

  await home.getByText('取衣').tap()
  await tap(screen.getByText('散客').first(), screen.getByText('A架-20'))
  await screen.getByText('全选').tap()
  await tap(button('批量取衣（2件）'), button(/^保存/))
  await button(/^保存/).tap()
  await button('确定').last().tap()
  await screen.getByText('已支付').waitFor()
  await button('批量取衣（2件）').tap()
  await expect.poll(() => screen.getByText('已取走', { exact: true }).count()).toBe(2)
})

test("a member's password opens his balance, although his clothes were taken in on another phone", async () => {
  const { users_id } = await ask('/users/post', { name: '沈若溪', mobile: '13900007777', password_open: 2, password: '135790' })
  await topUp(users_id, '10.00')
  const { id } = (await ask('/product', { name: '精剪设计' })).list[0]!
  await ask('/clothes/order', { users_id, payment: 0, products: [{ product_id: id, price: '68.00' }] } as never)

  await screen.getByLabel('返回').tap()
  await screen.getByText('沈若溪').tap()
  await tap(button('单件取衣'), button(/^保存/))
  await due('58.00')
  // It does not suffice, so he tops it up.
  await tap(screen.getByText('会员详情'), screen.getByText('充值/充次'))
  await topUp(users_id, '90.00')
  await screen.getByLabel('返回').tap()
  await due('0.00')
  await button(/^保存/).tap()
  await enter(screen.getByPlaceholder('请输入扣卡密码'), '135790')
  await button('确认').tap()
  await screen.getByText('已支付').waitFor()
  expect(Number((await ask('/users/info', { id: users_id })).user.money)).toBeLessThan(100)
})
