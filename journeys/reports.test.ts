import { expect, test } from 'vitest'
import { counter } from './counter'
import { person } from './person'

const owner = await person()
const { page, screen, signIn } = owner
const { home } = counter(owner)

/** The amounts that stand here, once they have come. */
async function amounts(of: string): Promise<number[]> {
  const found = screen.locator(of)
  await found.filter({ hasText: /\d/ }).first().waitFor()
  return (await found.allTextContents()).map(text => Number(/-?\d+(\.\d+)?/.exec(text)![0]))
}
const sum = (figures: number[]) => Number(figures.reduce((sum, figure) => sum + figure, 0).toFixed(2))

test('the owner reads the evening: what the tab says, the reports explain to the cent', async () => {
  await signIn()
  await home.getByRole('button', { name: '统计' }).last().tap()
  const [income] = await amounts('.hero')
  const [profit] = await amounts('.profit')

  await home.getByText('收入明细').tap()
  expect(sum(await amounts('[role=tab] b'))).toBe(income)
  const [cards] = await amounts('[role=tab] b')
  const bills = screen.locator('article', { hasNotText: '已退单' }).locator('.value')
  await expect.poll(async () => sum((await bills.allTextContents()).map(text => Number(text.replace('￥', ''))))).toBe(cards)
  await page.goBack()

  await home.getByText('利润统计').tap()
  expect(await amounts('.ring b')).toEqual([profit])
  const [store, mall, ...spent] = await amounts('.part b')
  expect(sum([store!, mall!, -sum(spent)])).toBe(profit)
  await page.goBack()

  await home.getByText('员工业绩').tap()
  await screen.getByText('业绩正序').tap()
  await screen.getByText('业绩倒序').waitFor()
  // Those of today stand until the month's are there.
  const month = page.waitForResponse(/\/api\/tongji/)
  await screen.getByText('本月').tap()
  await (await month).finished()
  await page.waitForTimeout(200)
  const [best] = await amounts('article .sums b')
  await screen.locator('article').first().tap()
  await screen.getByText('业绩明细').waitFor()
  const [, , byCard, byMoney] = await amounts('dl dd')
  expect(sum([byCard!, byMoney!])).toBe(best)
})
