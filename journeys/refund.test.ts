import { jsonText } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import { counter } from './counter'
import { person } from './person'

const cashier = await person()
const { page, url, screen, signIn, ask, agree } = cashier
const { button, topUp } = counter(cashier)

test('a card sale can be taken back once what was used of it has been; the history says so', async () => {
  await signIn()
  const item = (await ask('/product', { name: '洗剪吹' })).list[0]!
  const { users_id } = await ask('/users/post', { name: '退卡客人' })
  const sale = await topUp(users_id, '300.00', { id: item.id, number: 5 })
  await ask('/MultiConsume/timesCard', {
    users: jsonText([{ id: users_id, name: '退卡客人' }]),
    products: jsonText([{ product_id: item.id, number: 2 }]),
  })

  await page.goto('about:blank')
  await page.goto(`${url}/#/pages/tabbar/home/Chainmanagement/Totalconsumption?id=${users_id}`)
  await screen.getByText('快速充次 300.00元').tap()
  await button('退单').tap()
  await agree()
  await page.getByText('该卡已有扣卡记录，请先退扣卡单').waitFor()
  await page.getByRole('button', { name: '去退扣卡单' }).tap()

  await screen.getByText('x2/余3次').tap()
  await screen.getByText('余3次').waitFor()
  await button('退单').tap()
  await agree()
  // Back on the history; behind it lies the sale.
  await screen.getByText('已退单').waitFor()
  await button('返回').tap()
  await screen.getByText('充次金额:').waitFor()
  await button('退单').tap()
  await agree()
  await screen.getByText('已退单').nth(1).waitFor()
  expect(await ask('/log/infoPc', { id: sale.id })).toMatchObject({ refund: 1 })

  await screen.getByText('办卡记录').tap()
  await expect.poll(() => screen.getByText('已退单').count()).toBe(1)
  await screen.getByText('快速充次 300.00元').tap()
  await button('删除').tap()
  await agree()
  await screen.getByText('办卡记录').waitFor()
  expect((await ask('/log/list', { users_id, type: 1 })).total).toBe(0)
})
