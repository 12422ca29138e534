import { expect, test } from 'vitest'
import { counter } from './counter'
import { person } from './person'

const cashier = await person()
const { page, url, screen, signIn, ask } = cashier
const { button } = counter(cashier)
const list = (...rows: object[]) => JSON.stringify(rows)

test('a card sale can be taken back once what was used of it has been; the history says so', async () => {
  await signIn()
  const item = (await ask('/product', { name: '洗剪吹' })).list[0]!
  const { users_id } = await ask('/users/post', { name: '退卡客人' })
  const paid = list({ id: 4, money: '300.00' }) as never
  const sale = await ask('/users/card/post1', {
    users_id,
    type: 2,
    money: '300.00',
    real_collect: '300.00',
    payment_method: paid,
    product: list({ id: item.id, number: 5 }) as never,
  })
  await ask('/MultiConsume/timesCard', {
    users: list({ id: users_id, name: '退卡客人' }) as never,
    products: list({ product_id: item.id, number: 2 }) as never,
  })

  await page.goto('about:blank')
  await page.goto(`${url}/#/pages/tabbar/home/Chainmanagement/Totalconsumption?id=${users_id}`)
  await screen.getByText('快速充次 300.00元').tap()
  await button('退单').tap()
  await page.locator('.van-dialog__confirm').tap()
  await page.getByText('该卡已有扣卡记录，请先退扣卡单').waitFor()
  await page.getByRole('button', { name: '去退扣卡单' }).tap()

  await screen.getByText('x2/余3次').tap()
  await screen.getByText('余3次').waitFor()
  await button('退单').tap()
  await page.locator('.van-dialog__confirm').tap()
  // Back on the history; behind it lies the sale.
  await screen.getByText('已退单').waitFor()
  await button('返回').tap()
  await screen.getByText('充次金额:').waitFor()
  await button('退单').tap()
  await page.locator('.van-dialog__confirm').tap()
  await screen.getByText('已退单').nth(1).waitFor()
  expect(await ask('/log/infoPc', { id: sale.id })).toMatchObject({ refund: 1 })

  await screen.getByText('办卡记录').tap()
  await expect.poll(() => screen.getByText('已退单').count()).toBe(1)
  await screen.getByText('快速充次 300.00元').tap()
  await button('删除').tap()
  await screen.getByText('办卡记录').waitFor()
  expect((await ask('/log/list', { users_id, type: 1 })).total).toBe(0)
})
