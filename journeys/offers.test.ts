import { expect, test } from 'vitest'
import { counter } from './counter'
import { enter, person } from './person'

const cashier = await person()
const { page, url, screen, signIn, ask } = cashier
const { home, button, tap, toBill, due } = counter(cashier)
const sheet = page.locator('.van-popup:visible')
const save = () => button('确定').tap()

/** From this hour on, for a year, the last day included. */
async function choosePeriod() {
  await screen.getByPlaceholder('请选择开始时间').tap()
  await sheet.getByText('确定').tap()
  const start = await screen.getByPlaceholder('请选择开始时间').inputValue()
  await screen.getByPlaceholder('请选择结束时间').tap()
  await sheet.getByText(`${Number(start.slice(0, 4)) + 1}年`).tap()
  await sheet.getByText('确定').tap()
  await expect.poll(() => screen.getByPlaceholder('请选择结束时间').inputValue()).toContain(' 23:00')
}

test('an offer that has been made lowers the next bill, and a rebate gives part of it back', async () => {
  await signIn()
  await screen.getByText('营销裂变').tap()
  await screen.getByText('店铺满减').tap()
  await screen.getByText('满500减30').waitFor()
  await screen.getByLabel('添加').tap()
  await save()
  await expect.poll(() => screen.locator('.van-field__error-message').count()).toBe(4)
  await enter(screen.getByLabel('消费满'), '50')
  await enter(screen.getByLabel('立即减'), '500')
  await choosePeriod()
  await screen.getByRole('switch', { name: '是否启用' }).tap()
  await save()
  await page.getByText('立即减的金额不能大于消费满的金额').waitFor()
  await enter(screen.getByLabel('立即减'), '5')
  await save()
  const made = screen.locator('.van-cell', { hasText: '满50减5' })
  await made.getByText('已启用').waitFor()
  await screen.getByLabel('返回').tap()

  await screen.getByText('消费返利').tap()
  await screen.getByText('满500返利5%').waitFor()
  await screen.getByLabel('添加').tap()
  await enter(screen.getByPlaceholder('请输入', { exact: true }), '50')
  await enter(screen.getByPlaceholder('请输入比例'), '100.5')
  await choosePeriod()
  await screen.getByRole('switch', { name: '是否启用' }).tap()
  await save()
  await page.getByText('返利比例不能大于100').waitFor()
  await enter(screen.getByPlaceholder('请输入比例'), '10')
  await save()
  await screen.getByText('满50返利10%').waitFor()

  await page.goto('about:blank')
  await page.goto(`${url}/#/pages/tabbar/home/Individualconsumption/Individualconsumption?searchName=王小明`)
  await tap(button('保存并结账'), page.locator('[data-path$=IndividualconsumptionCardto]').getByText('王小明'))
  await screen.locator('.item', { hasText: '精剪设计' }).getByLabel('增加').tap()
  await toBill()
  await screen.getByText('满50减5').waitFor()
  await due('53.00')
  await tap(button(/^保存/), screen.getByRole('radiogroup', { name: '收款方式' }))
  await tap(button('确定'), home)
  expect((await ask('/users', { name: '王小明' })).list).toMatchObject([{ money_reward: '5.30' }])
})
