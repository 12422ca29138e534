import { jsonText } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import { enter, person } from './person'

const { page, url, screen, signIn, ask } = await person()

test('sets one commission for two services, which earn it from then on', async () => {
  await signIn()
  await page.goto('about:blank')
  await page.goto(`${url}/#/pages/tabbar/home/Chainmanagement/CommissionSet/CommissionSet`)
  await screen.getByText('服务项目提成').tap()
  const services = screen.locator('.entry')
  const names = [0, 2].map(place => services.nth(place).locator('.grow p'))
  for (const name of names) await name.tap()
  const chosen = await Promise.all(names.map(async name => (await name.textContent())!.trim()))
  await screen.getByRole('button', { name: '确定（2）' }).tap()
  await screen.page().getByText('所选项目中有2个已设置提成').waitFor()
  await screen.page().getByRole('button', { name: '确认' }).tap()

  const beautician = screen.locator('.card', { hasText: '岗位：美容师' })
  await enter(beautician.getByRole('textbox').first(), '120')
  await screen.page().getByText('提成比例不能大于100').waitFor()
  await enter(beautician.getByRole('textbox').first(), '25')
  await screen.getByRole('button', { name: '确定' }).tap()
  await screen.getByText('提成计算方式').waitFor()

  const { list } = await ask('/product', { type: 2, page: 1, limit: 100 })
  const staff = (await ask('/staff/all')).all.find(({ job }) => job?.name === '美容师')!
  for (const name of chosen) {
    const service = list.find(item => `${item.name} ${item.attr_name}`.trim() === name)!
    const products = jsonText([
      { product_id: service.id, number: 1, price: '200.00', addons: [], staff: [{ id: staff.id, is_zd: 0 as const, self: 0 as const }] },
    ])
    const [line] = await ask('/productSet/goodsInfo', { type: 'fast', users_id: null, card_id: null, products })
    expect(line!.staff[0]!.money).toBe('50.00')
  }

  // One alone keeps what it has until somebody changes it.
  await screen.getByText('服务项目提成').tap()
  await names[0]!.tap()
  await screen.getByRole('button', { name: '确定（1）' }).tap()
  await expect.poll(() => beautician.getByRole('textbox').first().inputValue()).toBe('25')
})
