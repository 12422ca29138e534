import { eq } from 'drizzle-orm'
import { expect, test, vi } from 'vitest'
import { moveMember } from '../../members/ledger'
import { users } from '../../members/schema'
import { inSavepoint } from '../../platform/database/database'
import { follower } from '../../platform/followers'
import { inStore } from '../../platform/open-shop'
import { refuse, type Shop } from '../../platform/shop'
import { sellCard } from '../checkouts/card-sale'
import { nothingChosen } from '../checkouts/input'
import { exampleShop } from '../testing'
import type { Bill, Pay } from '../types'
import { audit } from './audit'
import { refund, undoBill } from './refund'
import { settle } from './settle'
import { settledBy } from './write-record'

const { shop, db, T, X, member } = await exampleShop()
const { hooks } = shop.service

const bill = (users_id: number, overrides: Partial<Bill & Pay> = {}): Bill & Pay => ({
  ...nothingChosen,
  from: 'walkin',
  users_id,
  pay: [],
  use_balance: false,
  sources: [],
  info: {},
  created_at: new Date(),
  lines: [{ product_id: T, number: '1', addons: [], staffs: [] }],
  ...overrides,
})
const rewardOf = async (id: number) => (await db.select({ money: users.money_reward }).from(users).where(eq(users.id, id)))[0]!.money

/** Gives the member 5.00 after each bill, and tells somebody; then it may think better of it. */
const present = (notify: () => Promise<unknown>, then = () => {}) =>
  follower({
    name: 'a present',
    find: async (_, { users_id }) => users_id ?? undefined,
    async run(shop, { id }, users_id) {
      shop.after(notify)
      await moveMember(shop, { users_id, field: 'money_reward', value: 5, type_name: '赠送', record_id: id })
      then()
    },
  })

test('a present that is refused is undone alone: the sale, the card sale and the refund stand', async () => {
  const notify = vi.fn(async () => {})
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const id = await member('P')
  hooks.afterSale = hooks.afterRefund = [present(notify, () => refuse('活动已结束'))]
  const sale = await shop.inside(shop => settle(shop, bill(id)))
  const topUp = { real_collect: '100.00', money: '100.00', items: [], gifts: [], coupons: [] }
  const { lines: _, ...paid } = bill(id)
  await shop.inside(shop => sellCard(shop, { ...paid, users_id: id, staffs: [], sell: topUp }))
  await shop.inside(shop => refund(shop, sale.id))
  expect(await rewardOf(id)).toBe('0.00')
  expect([notify, log].map(spy => spy.mock.calls.length)).toEqual([0, 2])
  log.mockRestore()

  hooks.afterSale = [present(notify)]
  hooks.afterRefund = []
  const next = await shop.inside(shop => settle(shop, bill(id)))
  expect([await rewardOf(id), notify.mock.calls.length]).toEqual(['5.00', 1])
  await shop.inside(shop => refund(shop, next.id))
  expect(await rewardOf(id)).toBe('0.00')
  hooks.afterSale = []
})

test('a present that was spent is taken from the reward money that comes back with its bill', async () => {
  const id = await member('R')
  const buy = (reward: boolean) => shop.inside(shop => settle(shop, bill(id, { reward })))
  hooks.afterSale = [present(async () => {})]
  await buy(false)
  const second = await buy(true)
  hooks.afterSale = []
  const third = await buy(true)
  expect(await rewardOf(id)).toBe('0.00')
  await shop.inside(shop => refund(shop, second.id))
  expect(await rewardOf(id)).toBe('0.00')
  await shop.inside(shop => refund(shop, third.id))
  expect(await rewardOf(id)).toBe('5.00')
  expect(await db.transaction(audit)).toEqual([])
})

test('what fails within a present is undone alone, and with it once the whole is refused', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const id = await member('Q')
  const give = (shop: Shop, record_id: number) =>
    moveMember(shop, { users_id: id, field: 'money_reward', value: 5, type_name: '赠送', record_id })
  const inParts = (refused: boolean) =>
    follower({
      name: 'presents',
      find: async () => id,
      async run(shop, bill) {
        await give(shop, bill.id)
        await inSavepoint(shop, 'one of them', async shop => (await give(shop, bill.id), refuse('已送完')))
        if (refused) refuse('活动已结束')
      },
    })
  for (const [refused, reward] of [
    [true, '0.00'],
    [false, '5.00'],
  ] as const) {
    hooks.afterSale = [inParts(refused)]
    await shop.inside(shop => settle(shop, bill(id)))
    expect(await rewardOf(id)).toBe(reward)
  }
  hooks.afterSale = []
  log.mockRestore()
})

test('a customer buys and gives back where nobody has signed in', async () => {
  const asCustomer = <Result>(run: (shop: Shop) => Promise<Result>) => inStore(shop.service, shop.store, 'a customer', run)
  // In a seckill, and sent to him.
  const order = { lines: [{ product_id: T, number: '1', price: '50.00', typed: true, addons: [], staffs: [] }] }
  const { id } = await asCustomer(shop =>
    settle(shop, bill(X, { ...order, from: 'mall', freight: '8.00', pay: [{ id: 1, money: '58.00' }] })),
  )
  expect(await shop.call('/log/infoPc', { id })).toMatchObject({ real_collect: '58.00' })
  expect((await shop.reply('/log/refund', { id })).msg).toContain('此订单为商城订单')
  await asCustomer(shop => undoBill(shop, id))
  expect(await db.transaction(audit)).toEqual([])
})

test('an order is paid once, and again after a refund, of which its area hears', async () => {
  const sources = [{ source: 'order', id: 7 }]
  const opened: number[] = []
  hooks.afterRefund = [
    follower({
      name: 'orders',
      find: ({ tx }, { id }) => settledBy(tx, id, 'order'),
      run: async (_shop, _bill, ids) => void opened.push(...ids),
    }),
  ]
  const { id } = await shop.inside(shop => settle(shop, bill(X, { sources })))
  await expect(shop.inside(shop => settle(shop, bill(X, { sources })))).rejects.toThrow('该订单已结账')
  await shop.inside(shop => refund(shop, id))
  expect(opened).toEqual([7])
  await shop.inside(shop => settle(shop, bill(X, { sources })))
  await expect(shop.inside(shop => settle(shop, bill(X, { sources })))).rejects.toThrow('该订单已结账')
})
