import { jsonText, type Id } from '@velmora/contract/wire'
import { beforeAll, expect, test } from 'vitest'
import { counter } from './counter'
import { enter, person } from './person'

const cashier = await person()
const { page, url, sandbox, screen, signIn, ask, agree } = cashier
const { home, button, booked, network, tap, topUp, due } = counter(cashier)
const opened = async (path: string) => {
  await page.goto('about:blank')
  await page.goto(`${url}/#/pages/tabbar/home/${path}`)
}

let member: Id
let order: Id
const balance = async () => (await ask('/users/info', { id: member })).user.money

/** His balance is enough for the paint, but not for what he had done meanwhile. */
beforeAll(async () => {
  await signIn()
  const perm = (await ask('/product', { name: '烫发·冷烫' })).list[0]!.id
  const { all: staff } = await ask('/staff/all')
  member = (await ask('/users/post', { name: '程远舟', mobile: '13900006666' })).users_id
  await topUp(member, '100.00')
  const { id } = await ask('/car/create', {
    user_id: member,
    car_number: '浙A12345',
    staffs: jsonText([{ id: staff[0]!.id }]),
    products: jsonText([{ id: perm }]),
    custom: jsonText([{ name: '补漆', price: '90.00' }]),
  })
  await ask('/car/complete', { id })
  order = id
})

test('whoever adds something to a bill finds it as he has left it', async () => {
  const perm = (await ask('/product', { name: '烫发·冷烫' })).list[0]!.id
  const { id } = await ask('/car/create', { user_id: member, car_number: '浙A12345', products: jsonText([{ id: perm }]) })
  await ask('/car/complete', { id })
  await opened(`PickUp/accounts?orderId=${id}`)
  await screen.getByText('点击选择').tap()
  await enter(screen.getByPlaceholder('请输入本次售价'), '300')
  await screen.getByRole('button', { name: '确定' }).first().tap()
  await screen.getByRole('button', { name: '高远' }).tap()
  await enter(screen.getByLabel('高远提成金额'), '12.5')
  await button('确定').tap()
  await due('300.00')
  await enter(screen.getByPlaceholder('请输入优惠金额'), '8')
  await button('添加项目商品').tap()
  await screen.getByText('选择系统项目').tap()
  await screen.getByLabel('增加洗剪吹').tap()
  await button('选好了').tap()
  await button('取车结账').tap()
  // His balance pays what is new.
  await due('292.00')
  await screen.getByText('高远:12.50元').waitFor()
  await ask('/car/delete', { id })
})

test('a car is paid by a card and in cash, once, although replies get lost; after its refund it waits to be paid again', async () => {
  await opened(`PickUp/accounts?orderId=${order}`)
  await due('358.00')
  await network(true)
  await enter(screen.getByPlaceholder('请输入优惠金额'), '8')
  await due('350.00')
  await screen.getByRole('checkbox', { name: '打印小票' }).tap()
  const methods = screen.getByRole('radiogroup', { name: '收款方式' })
  await tap(button(/^保存/), methods)
  await methods.getByRole('radio', { name: '现金' }).tap()
  // The bill is booked by then; what its receipt says got lost.
  const again = page.getByRole('button', { name: '继续链接' })
  await tap(button('确定'), again)
  await again.tap()
  await screen.getByRole('radio', { name: '模拟打印机 58mm' }).tap()
  await button('确认').tap()
  await home.waitFor({ timeout: 40_000 })
  expect(await balance()).toBe('10.00')
  expect([booked.length > 1, new Set(booked).size]).toEqual([true, 1])

  const { id: store } = (await ask('/store/info', {})).info
  const { papers } = await (await sandbox(`printers/${store}`)).json()
  const picture = await (await sandbox(`printers/${store}/${papers[0].id}`)).text()
  expect([...picture.matchAll(/<text[^>]*>([^<]*)/g)].map(([, text]) => text)).toEqual(
    expect.arrayContaining(['补漆190.00', '烫发·冷烫1358.00', '实付现金:350.00元', '储值卡扣除:90.00元余额:10.00元']),
  )

  await network(false)
  await opened(`Chainmanagement/Totalconsumption?id=${member}`)
  await screen.getByText('烫发·冷烫').tap()
  await screen.getByText('扣卡金额').waitFor()
  await button('退单').tap()
  await agree()
  await screen.getByText('已退单').waitFor()
  expect(await balance()).toBe('100.00')
  expect(await ask('/car/detail', { id: order })).toMatchObject({ status: 1 })
})
