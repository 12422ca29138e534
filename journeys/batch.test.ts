import type { Id } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import { counter } from './counter'
import { person } from './person'

const cashier = await person()
const { page, screen, ask, signIn } = cashier
const { home, button, topUp } = counter(cashier)

test('a school deducts two lessons from a class without whoever has one left; the first reply is lost, and nobody pays twice', async () => {
  await signIn()
  await ask('/industry/update', { id: 10 })
  const [lesson] = (await ask('/product', { name: '精剪设计' })).list
  const students = (await ask('/users', { card_type: '1,2,3,4,5', for_consume: 1 })).list.slice(0, 2)
  const left = (users_id: Id) =>
    ask('/users/card', { users_id, limit: 999 }).then(({ list }) =>
      list.flatMap(card => card.products).reduce((sum, item) => sum + (item.product_id === lesson!.id ? item.number : 0), 0),
    )
  for (const { id } of students) await topUp(id, '100', { id: lesson!.id, number: 3 })
  const short = { name: '只剩一节', id: (await ask('/users/post', { name: '只剩一节' })).users_id }
  await topUp(short.id, '30', { id: lesson!.id, number: 1 })
  const before = await Promise.all(students.map(({ id }) => left(id)))

  await page.reload()
  await page.waitForFunction(() => localStorage.industry_id === '10')
  await screen.getByText('扣卡结账').tap()
  for (const { name } of [short, ...students]) await screen.locator('.member', { hasText: name }).first().tap()
  await button('批量扣卡（3位）').tap()
  const item = screen.locator('.item', { hasText: lesson!.name }).first()
  await item.getByLabel('增加').tap()
  await item.getByLabel('增加').tap()
  await button('确定').tap()
  await screen.getByText('点击选择业绩员工').tap()
  await screen.getByText('苏晴').tap()
  await button('确定').tap()
  await screen.getByText(/苏晴 :\d/).waitFor()
  await button('确定').tap()
  await page.getByText('只剩一节剩余次数不足').waitFor()
  await page.getByRole('button', { name: '确认' }).tap()

  await page.route('**/MultiConsume/timesCard', async route => void (await route.fetch(), await route.abort()), { times: 1 })
  await button('确定').tap()
  await page.getByText('网络错误，请检查网络').waitFor()
  await button('确定').tap()
  await page.getByText('操作成功').waitFor()
  await home.waitFor()
  expect(await Promise.all(students.map(({ id }) => left(id)))).toEqual(before.map(count => count - 2))
})
