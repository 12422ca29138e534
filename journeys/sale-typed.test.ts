import { expect, test } from 'vitest'
import { counter } from './counter'
import { enter, person } from './person'

const cashier = await person()
const { screen, signIn } = cashier
const { home, button, network, tap, toBill, due, pay, record } = counter(cashier)

test('a typed amount comes with the offer of the store, unless the customer wants none', async () => {
  await signIn()
  await network(false)
  await home.getByText('零散收银').tap()
  await enter(screen.getByPlaceholder('选择项目后不可输入'), '600')
  await toBill()
  const choose = async (offer: string, left: string) => {
    await screen.getByText('店铺满减').tap()
    await screen.getByRole('radio', { name: '满500减30' }).tap()
    await button('确定').tap()
    await screen.getByText(offer).waitFor()
    await due(left)
  }
  await due('570.00')
  await choose('不参加优惠', '600.00')
  await enter(screen.getByLabel('优惠金额'), '580')
  await due('20.00')
  await choose('满500减30', '0.00')
  expect(await screen.getByLabel('优惠金额').inputValue()).toBe('570.00')
  await enter(screen.getByLabel('优惠金额'), '20')
  await screen.getByText('业绩员工', { exact: true }).tap()
  await tap(button('高远'), screen.getByLabel('高远提成金额'))
  await expect.poll(() => screen.getByLabel('高远提成金额').inputValue()).toBe('60.00')
  await button('确定').tap()
  await pay('支付宝')
  expect(await record()).toEqual({
    amounts: ['600.00', '20.00', '550.00'],
    paid: [['支付宝', '550.00']],
    lines: [],
    earned: [['高远', '60.00']],
  })
})
