import { jsonText } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import { person } from './person'

const { screen, signIn, ask, reads, agree } = await person()
const add = (item: string) => screen.locator('.item', { hasText: item }).getByLabel('增加').tap()

test('opens a room with a service and who gives it, while another phone works on the same floor', async () => {
  await signIn()
  await screen.getByText('房台消费').tap()
  await screen.getByRole('button', { name: '茉莉' }).tap()
  const pick = async (change: () => Promise<void>) => {
    await screen.getByText('添加项目商品').tap()
    await change()
    await screen.getByRole('button', { name: '选好了' }).tap()
  }
  await pick(() => add('洗吹造型'))
  // It was a mistake, and nothing else is wanted yet.
  await pick(() => screen.locator('.item', { hasText: '洗吹造型' }).getByLabel('减少').tap())
  await screen.getByText('暂无数据').waitFor()
  await pick(() => add('洗剪吹'))
  await screen.locator('.item', { hasText: '洗剪吹' }).getByText('添加员工').tap()

  // Another room gets her first: here she is refused, and nobody is added.
  const groups = await ask('/staff/byJob', { queue: 1 })
  const free = groups.find(({ name }) => name === '美容师')!.staffs.find(({ busy_time }) => !busy_time)!
  const { all } = await ask('/room/platform/all', {})
  const rooms = all.flatMap(area => area.room)
  const [first, second] = [rooms.find(({ name }) => name === '玉兰')!, rooms.find(({ name }) => name === '茉莉')!]
  const artificers = [{ staff_id: free.id, is_zd: 1 as const, products: [] }]
  await ask('/room/consume/post', { rooms: jsonText([{ room_id: first.id, artificers }]) })
  await screen.locator('.tile', { hasText: free.name }).getByText('排钟').tap()
  await reads(`${free.name}正在服务中`)
  expect(await screen.getByText('员工:').count()).toBe(0)
  await screen.getByRole('button', { name: '确认开台' }).tap()
  await screen.getByRole('button', { name: '茉莉' }).getByText('洗剪吹').waitFor()

  // What the other phone adds while items are being picked is neither lost nor doubled.
  await screen.getByRole('button', { name: '茉莉' }).tap()
  await screen.getByText('添加项目商品').tap()
  await add('洗吹造型')
  const { room_consume } = await ask('/room/consume/info/room', { id: second.id })
  const [line] = room_consume.products
  await ask('/room/consume/add/order', { room_id: second.id, products: jsonText([{ product_id: line!.product_id, number: 1 }]) })
  await screen.getByRole('button', { name: '选好了' }).tap()
  await reads('订单已被修改，请核对后重试')
  await screen.locator('.cart').getByText('3').waitFor()
  await screen.getByRole('button', { name: '选好了' }).tap()
  await screen.locator('.item', { hasText: '洗吹造型' }).getByText('x1').waitFor()
  await screen.locator('.item', { hasText: '洗剪吹' }).getByText('x2').waitFor()

  // Who is done early, or was chosen by mistake, is free again at once.
  await screen.locator('.item', { hasText: '洗剪吹' }).getByText('添加员工').tap()
  await screen.locator('.tile', { hasText: free.name }).getByText('结束上钟').tap()
  await screen.locator('.tile', { hasText: free.name }).getByText('排钟').waitFor()
  await screen.getByLabel('返回').tap()

  // Who is busy with one of its lines can serve the next.
  const { name } = groups.find(({ name }) => name === '发型师')!.staffs.find(({ busy_time }) => !busy_time)!
  for (const item of ['洗剪吹', '洗吹造型']) {
    const line = screen.locator('.item', { hasText: item })
    await line.getByText('添加员工').tap()
    await screen.locator('.tile', { hasText: name }).getByText('点钟').tap()
    await line.getByText(`员工:${name};`).waitFor()
  }

  // Once another guest is there, what is still open here does nothing to him.
  await ask('/room/consume/shutdown', { room_id: second.id })
  await ask('/room/consume/post', { rooms: jsonText([{ room_id: second.id }]) })
  await screen.getByText('关台').tap()
  await agree()
  await reads('该房台已换了客人，请核对')
  expect((await ask('/room/platform/info', { id: second.id })).info.room_consume).toBeGreaterThan(0)
})
