import { expect, test } from 'vitest'
import { counter } from './counter'
import { enter, person } from './person'

const cashier = await person()
const { page, screen, signIn, ask, play } = cashier
const { topUp } = counter(cashier)

const button = (name: string) => screen.getByRole('button', { name, exact: true })

test('rewards a member for whom she brings and for what that one buys, and pays it out to her', async () => {
  await signIn()
  const { users_id } = await ask('/users/post', { name: '林小雨', mobile: '19900005678' })
  await screen.getByText('营销裂变').tap()
  await screen.getByText('推荐返利').tap()
  await screen.getByText('设置参数').tap()
  await button('添加').tap()
  await enter(screen.getByPlaceholder('请输入活动名'), '店长推荐')
  await enter(screen.getByPlaceholder('请输入奖励金'), '5')
  await screen.getByText('按固定项目商品').tap()
  await screen.getByText('设置项目商品奖励').tap()
  await enter(screen.getByPlaceholder('请输入名称'), '肩颈舒缓')
  await screen.getByPlaceholder('请输入名称').press('Enter')
  await expect.poll(() => screen.locator('.item').count()).toBe(1)
  await enter(screen.getByPlaceholder('请输入金额'), '12.5')
  await button('返回').tap()
  await page.getByText('设置奖励还没有完成').waitFor()
  await page.locator('.van-dialog__cancel').tap()
  await button('确定').tap()
  await screen.getByText('已设置1项').waitFor()
  await button('返回').tap()
  await page.getByText('设置参数还没有完成').waitFor()
  await page.locator('.van-dialog__cancel').tap()
  await screen.getByText('部分会员').tap()
  await button('保存').tap()
  await page.getByText('请选择会员成员').waitFor()
  await screen.getByPlaceholder('点击选择会员').tap()
  await screen.locator('.member', { hasText: '林小雨' }).tap()
  await button('确定').tap()
  expect(await screen.getByPlaceholder('点击选择会员').inputValue()).toBe('已选择1位会员')
  await button('保存').tap()
  await screen.locator('.entry', { hasText: '店长推荐' }).getByText('1 位会员').waitFor()
  await button('返回').tap()

  await play('通过推荐链接注册', { parent: '19900005678', mobile: '19900005679', name: '林小雪' })
  const [friend] = (await ask('/users', { parent_id: users_id })).list
  const [item] = (await ask('/product', { name: '肩颈舒缓' })).list
  await topUp(friend!.id, item!.price, { id: item!.id, number: 1 })

  await screen.getByText('推荐人列表', { exact: true }).tap()
  await screen.locator('.entry', { hasText: '林小雨' }).tap()
  expect(await screen.locator('.entry').textContent()).toMatch(/林小雪.*17\.50元/)
  await button('返回').tap()
  await button('返回').tap()

  await play('申请奖励金提现', { mobile: '19900005678', money: '17.5', alipay: 'lin@example.com', wechat: '' })
  await screen.getByText('提现申请列表').tap()
  await screen.locator('.entry', { hasText: '林小雨' }).tap()
  await screen.getByText('lin@example.com').waitFor()
  await button('打款成功').tap()
  await screen.getByText('上传分享彩页').waitFor()
  expect((await ask('/reword/list', { name: '5678' })).list).toMatchObject([{ status: 1, money: '17.50' }])
})
