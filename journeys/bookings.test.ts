import { expect, test } from 'vitest'
import { enter, person } from './person'

const { page, screen, signIn, ask, agree } = await person()

/** There are free times on the first of next month, whatever day it is. */
async function firstOfNextMonth() {
  await page.locator('.van-calendar__header-action').last().tap()
  await page.locator('.van-calendar__day').getByText('1', { exact: true }).first().tap()
}
const slots = screen.locator('.slots button:enabled')

test('books two services for a customer who calls, gives him another time, and cancels it', async () => {
  await signIn()
  const { subscribe } = await ask('/subscribe')
  await screen.getByText('预约管理').tap()
  await screen.getByText('添加预约').tap()
  await screen.getByText('跳过').tap()

  await screen.getByPlaceholder('请选择服务').tap()
  await screen.locator('.item', { hasText: '洗剪吹' }).getByLabel('增加').tap()
  await screen.getByText('面部护理').tap()
  await screen.getByText('基础清洁补水').waitFor()
  await screen.getByText('美发造型').tap()
  await screen.locator('.item', { hasText: '头皮深层护理' }).getByLabel('增加').tap()
  await screen.getByRole('button', { name: '确定' }).tap()
  await screen.getByPlaceholder('请选择员工').tap()
  await screen.getByText('高远').waitFor()
  // Nobody who does only one of the two.
  expect(await screen.locator('.entry').count()).toBe(2)
  await screen.getByText('高远').tap()
  await screen.getByRole('button', { name: '确定' }).tap()
  await screen.getByPlaceholder('请选择时间').tap()
  await firstOfNextMonth()
  await slots.first().tap()
  await enter(screen.getByPlaceholder('请输入到店人'), '邹先生')
  await screen.getByRole('button', { name: '确定' }).tap()
  await screen.getByText('跳过').waitFor()
  await screen.getByRole('button', { name: '返回' }).tap()
  await expect.poll(() => screen.locator('.van-cell', { hasText: '预约列表' }).textContent()).toContain(String(subscribe + 1))

  await screen.getByText('预约列表').tap()
  const next = screen.locator('article').first()
  const before = await next.textContent()
  await next.tap()
  await screen.getByText('修改时间').tap()
  await firstOfNextMonth()
  await slots.first().tap()
  await slots.first().waitFor({ state: 'detached' })
  await screen.getByRole('button', { name: '返回' }).tap()
  await expect.poll(() => next.textContent()).not.toBe(before)

  await screen.getByText('切换看板').tap()
  await screen.getByText('更多').tap()
  await firstOfNextMonth()
  await screen.locator('.booked', { hasText: '邹先生' }).first().tap()
  const time = await screen.locator('.van-cell', { hasText: '到店时间' }).locator('b').textContent()
  await screen.getByText('修改时间').tap()
  await firstOfNextMonth()
  await slots.last().tap()
  await screen.getByText(time!).waitFor({ state: 'detached' })
  await screen.getByRole('button', { name: '取消预约' }).tap()
  await agree()
  await expect.poll(() => ask('/subscribe')).toMatchObject({ subscribe })
})
