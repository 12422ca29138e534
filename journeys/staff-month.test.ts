import { expect, test } from 'vitest'
import { enter, person } from './person'

const { page, screen, signIn } = await person()
const foot = (name: string) => screen.locator('.foot').getByRole('button', { name })

test('gives an employee a day off that he then worked after all, rewards him, and settles his month', async () => {
  await signIn()
  await screen.getByText('员工管理').tap()
  await screen.getByText('何雨桐').tap()
  await screen.getByText('考勤记录').tap()
  await screen.getByRole('button', { name: '请假', exact: true }).last().tap()
  for (const date of ['请选择开始时间', '请选择结束时间']) {
    await screen.getByPlaceholder(date).tap()
    await screen.locator('.van-popup:visible .confirm').tap()
    await screen.locator('.van-popup:visible').waitFor({ state: 'hidden' })
  }
  await screen.getByText('1天', { exact: true }).waitFor()
  await foot('确定').tap()
  const onLeave = screen.locator('article').first().getByText('请假', { exact: true })
  await onLeave.nth(1).waitFor()
  await onLeave.first().tap()
  await screen.getByRole('radio', { name: '正常' }).tap()
  await screen.getByRole('button', { name: '确定' }).tap()
  await expect.poll(() => onLeave.count()).toBe(1)
  await screen.getByRole('button', { name: '返回' }).tap()

  await screen.getByText('新增奖罚').tap()
  await screen.getByRole('radio', { name: '奖励' }).tap()
  await enter(screen.getByPlaceholder('请输入金额'), '88.5')
  await foot('确定').tap()
  // The sums come, also when their first reply gets lost.
  await page.route('**/staff/prize/getTotal', route => route.abort(), { times: 1 })
  await screen.getByText('奖罚记录').tap()
  await screen.getByText('￥88.50').waitFor()
  await screen.getByText('88.50', { exact: true }).waitFor()
  await screen.getByRole('button', { name: '返回' }).tap()

  await screen.getByText('工资核算').tap()
  const total = async () => Number(await screen.locator('.figure').textContent())
  await expect.poll(total).toBeGreaterThan(0)
  const before = await total()
  await enter(screen.getByRole('textbox', { name: '加' }), '100')
  await enter(screen.getByRole('textbox', { name: '减' }), '30.5')
  const paid = await total()
  expect(paid - before).toBeCloseTo(69.5)
  await foot('完成核算').tap()
  // Done again, it begins with what was typed.
  await screen.getByText('工资核算').tap()
  await expect.poll(total).toBe(paid)
  await screen.getByRole('button', { name: '返回' }).tap()
  await screen.getByText('工资记录').tap()
  await screen.locator('.van-cell').first().tap()
  await expect.poll(total).toBe(paid)
})
