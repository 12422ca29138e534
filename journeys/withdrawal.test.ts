import { expect, test } from 'vitest'
import { enter, person } from './person'

const { screen, page, signIn, ask, sandbox } = await person()

test('withdraws from the online balance to WeChat, and reads why it was refused', async () => {
  await signIn()
  await page.locator('.tab-bar').getByText('我的').tap()
  await screen.getByText('账户余额').tap()
  await screen.getByText('去提现').tap()
  await enter(screen.getByLabel('提现金额'), '60.555')
  await screen.getByText('微信', { exact: true }).tap()
  await screen.getByText('提现账户').waitFor()
  await screen.getByRole('button', { name: '确认提现' }).tap()
  await screen.getByText('提现中：￥60.55').waitFor()
  const { money, drawing_money, frozen, total } = await ask('/store/money/log/total')
  expect([drawing_money, (Number(money) + Number(frozen) + 60.55).toFixed(2)]).toEqual(['60.55', total])

  const { list } = (await (await sandbox('reviews')).json()) as { list: { id: string }[] }
  await sandbox(`review/${list[0]!.id}`, { status: 'refused', reason: '账户姓名不符' })
  await screen.getByText('去提现').tap()
  await screen.getByText('提现记录').tap()
  await screen.locator('.entry', { hasText: '账户姓名不符' }).getByText('+60.55').waitFor()
})
