import { CarOrderStatus } from '@velmora/contract/cars/orders'
import { jsonText } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import { counter } from './counter'
import { enter, person } from './person'

const cashier = await person()
const { page, screen, signIn, ask } = cashier
const { home, button, network, tap } = counter(cashier)
const field = (label: string) => screen.locator('.van-field', { hasText: label }).locator('input, textarea')

test('a car is received, worked on by the workshop too, and waits for its payment with everything that both wrote down', async () => {
  await signIn()
  await ask('/industry/update', { id: 1 })
  await page.reload()
  await home.getByText('维保开单').tap()
  await button('添加接车').tap()
  await screen.getByText('选择会员或车辆').tap()
  await enter(screen.getByPlaceholder('请输入关键字'), '浙A77Q16')
  await page.keyboard.press('Enter')
  await expect.poll(() => screen.getByText('最近消费').count()).toBe(1)
  await screen.getByText('最近消费').tap()

  // Of his two cars, it is the one that he was found by, unless another is chosen.
  await expect.poll(() => field('接待车辆').inputValue()).toBe('浙A77Q16')
  await field('接待车辆').tap()
  await screen.getByText('浙A2R905').tap()
  await enter(field('进店里程'), '8000')
  await field('保养方案').tap()
  await screen.getByText('180天10000公里').tap()
  await field('派工').tap()
  await screen.getByText('陆子昂').tap()
  await button('确定').tap()
  await enter(screen.getByPlaceholder('请输入项目名称'), '全车精洗')
  await enter(screen.getByPlaceholder('请输入价格'), '88.5')
  await screen.getByText('选择系统项目').tap()
  await screen.locator('.item', { hasText: '洗剪吹' }).getByLabel('增加').tap()
  // Neither what was chosen nor what was filled in is lost by a tap on the way back.
  const staysAt = async (work: string) => {
    await screen.getByLabel('返回').tap()
    await page.getByText(`${work}还没有完成`).waitFor()
    await page.locator('.van-dialog__cancel').tap()
  }
  await staysAt('选择项目')
  await button('选好了').tap()
  await staysAt('开单')
  await screen.locator('.item', { hasText: '洗剪吹' }).getByText('陆子昂').waitFor()
  await screen.getByText('176.50').waitFor()
  await tap(button('确定'), button('添加接车'))

  await screen.getByText('浙A2R905').first().tap()
  await expect.poll(() => field('进店里程').inputValue()).toBe('8000')
  const { list } = await ask('/car/index', { q: '浙A2R905', status: CarOrderStatus.working })
  const { id } = list[0]!
  const order = () => ask('/car/detail', { id })

  // No field has to be left by hand, and no reply to arrive, for what is in it to be kept.
  await network(true)
  await enter(field('客户描述'), '刹车异响')
  await enter(field('进店里程'), '8100')
  await button('完工待结账').waitFor()
  await expect.poll(async () => (await order()).remark).toBe('刹车异响')
  await network(false)

  const { revision } = await order()
  await ask('/car/create', { id, revision, custom: jsonText([{ name: '更换刹车片', price: '480' }]) })
  await field('客户描述').tap()
  await page.getByText('该订单刚被其他人修改').waitFor()
  await page.getByRole('button', { name: '重新加载' }).tap()
  await expect.poll(() => screen.locator('textarea').last().inputValue()).toBe('更换刹车片')
  await enter(field('客户描述'), '刹车异响，急用')

  await screen.getByText('发现的隐藏问题').tap()
  await button('发现新的隐藏问题').tap()
  await button('保存并微通知客户').tap()
  await page.getByText('请输入文字描述或上传图片').waitFor()
  await enter(field('文字描述'), '轮胎鼓包')
  await button('保存并微通知客户').tap()
  await page.getByText('请电话告知').waitFor()
  await screen.getByText('轮胎鼓包').waitFor()
  await screen.getByLabel('返回').tap()

  await button('完工待结账').tap()
  await screen.getByRole('tab', { name: '待结账', selected: true }).waitFor()
  await screen.getByText('浙A2R905').first().waitFor()
  expect(await order()).toMatchObject({
    status: CarOrderStatus.toPay,
    mileage: '8100',
    remark: expect.stringContaining('急用'),
    send_upkeep_notify: 1,
    products: [{ product: { name: '洗剪吹' } }],
    custom: expect.stringContaining('更换刹车片'),
  })
  await screen.getByLabel('返回').tap()
  await home.getByText('维保开单').waitFor()
})
