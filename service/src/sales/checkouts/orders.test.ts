import type { Id } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { beforeAll, expect, test } from 'vitest'
import { countCard } from '../../built-in'
import { card_types } from '../../cards/schema'
import { cardToSell } from '../../cards/sold-card'
import { coupon, coupon_product } from '../../marketing/schema'
import { giveCoupons } from '../../members/coupons'
import { moveMember, sharedCard } from '../../members/ledger'
import { users_card } from '../../members/schema'
import { commission } from '../../staff/schema'
import { saveCommissionSettings } from '../../staff/settings'
import { nothingChosen } from '../checkouts/input'
import { quoteOrder, type Order } from '../checkouts/orders'
import { settle } from '../settle/settle'
import { exampleShop } from '../testing'
import type { Line } from '../types'

const { shop, db, S, T, H, A, member, offer } = await exampleShop()
const store_id = shop.store
beforeAll(() => shop.inside(shop => saveCommissionSettings(shop, { royalty_method: 2 })))

const unit = (product_id: Id, overrides: Partial<Line> = {}): Line => ({
  product_id,
  number: '1',
  addons: [],
  typed: false,
  staffs: [],
  ...overrides,
})
const byA = (money?: string) => ({ staffs: [{ staff_id: A, is_zd: 0 as const, self: 0 as const, money }] })
const quoteUnits = (order: Order) => shop.inside(shop => quoteOrder(shop, order))

test('a car is paid by the card with its own discount, unless the customer keeps it', async () => {
  const users_id = await member('X')
  const [type] = await db.insert(card_types).values({ store_id, type: 4, name: '八折卡', discount: 80 }).returning()
  const card = await shop.inside(shop => cardToSell(shop, type!.id))
  const [held] = await db.insert(users_card).values({ store_id, users_id, card_id: type!.id, card_type: 4, card }).returning()
  await shop.inside(shop => moveMember(shop, { users_id, field: 'use_money', card: held!.id, value: 500, type_name: '办卡' }))

  const car = (line: Line, use_card: 0 | 1 = 1) => quoteUnits({ from: 'car', users_id, lines: [line], use_card })
  const first = await car(unit(S, byA()))
  expect(first).toMatchObject({
    real_collect: '0.00',
    units: [
      {
        price: '80.00',
        old_price: '100.00',
        use_card: { id: held!.id, card: { name: '八折卡' } },
        staffs: [{ staff_id: A, name: 'A', commission: { money: '8.00' } }],
      },
    ],
  })
  expect(await car(unit(S, { price: '90', typed: true, ...byA('12.00') }))).toMatchObject({
    real_collect: '0.00',
    units: [{ price: '90.00', staffs: [{ money: '12.00' }] }],
  })
  expect(await car(unit(S, { price: '90.00', typed: false }), 0)).toMatchObject({
    real_collect: '100.00',
    units: [{ price: '100.00', use_card: null }],
  })
})

test('a room with a count card: what it does not cover is to be paid', async () => {
  const users_id = await member('X')
  const card = await shop.inside(async shop => {
    const card = await sharedCard(shop, users_id, countCard)
    for (const item of [S, T]) await moveMember(shop, { users_id, field: 'number', card, item, value: 1, type_name: '办卡' })
    return card
  })
  const room: Order = { from: 'room', users_id, lines: [unit(T, byA()), unit(T, byA()), unit(H)] }
  const quoted = await quoteUnits(room)
  expect(quoted).toMatchObject({ total: '185.00', real_collect: '105.00' })
  expect(quoted.units.map(({ use_card }) => use_card?.id)).toEqual([card, undefined, undefined])
  expect(quoted.units[0]!.use_card!.products.map(({ product_id }) => product_id)).toEqual([T, S])
  expect(quoted.units.map(({ staffs }) => staffs[0]?.money)).toEqual(['8.00', '8.00', undefined])

  const best = await offer('100', '10')
  expect(await quoteUnits(room)).toMatchObject({ real_collect: '95.00', full_minus_info: { id: best } })
  expect(await quoteUnits({ ...room, secend: 2 })).toMatchObject({
    real_collect: '105.00',
    full_minus_info: null,
    full_minus: [{ id: best }],
  })
  expect(await quoteUnits({ ...room, secend: 2, full_minus_id: best })).toMatchObject({ real_collect: '95.00' })
  expect(await quoteUnits({ from: 'laundry', users_id, lines: [unit(H)], full_minus_id: best })).toMatchObject({
    real_collect: '25.00',
    full_minus_info: null,
  })
})

test('a gift coupon lowers the price, not what the staff earn, and the settled bill says the same', async () => {
  const users_id = await member('X')
  const [template] = await db.insert(coupon).values({ store_id, type: 2, name: 'H礼品券', validity: 9 }).returning()
  await db.insert(coupon_product).values({ coupon_id: template!.id, product_id: H })
  const [held] = await shop.inside(shop => giveCoupons(shop, users_id, [{ id: template!.id, number: 1 }], 'test', 1))
  const lines = [unit(H, byA()), unit(H, byA())]
  const quoted = await quoteUnits({ from: 'room', users_id, lines, full_minus_id: 'xxxx' })
  expect(quoted).toMatchObject({
    real_collect: '25.00',
    units: [
      { price: '0.00', use_coupon_id: held, use_coupon_name: 'H礼品券' },
      { price: '25.00', use_coupon_id: '' },
    ],
  })
  expect(quoted.units.map(({ staffs }) => staffs[0]!.money)).toEqual(['2.50', '2.50'])

  const bill = { ...nothingChosen, pay: [], use_balance: false, sources: [], info: {}, created_at: new Date() }
  const { id } = await shop.inside(shop =>
    settle(shop, { ...bill, from: 'room', users_id, lines, gift: [held!], due: quoted.real_collect }),
  )
  const earned = await db.select().from(commission).where(eq(commission.record_id, id))
  expect(earned.map(({ money }) => money)).toEqual(['2.50', '2.50'])
  // Its figures add up: the coupon is taken off beside the lines.
  const record = await shop.call('/log/infoPc', { id })
  expect(record).toMatchObject({ real_collect: '25.00', coupon: [{ discount: '25.00' }] })
  expect(record.product.map(line => [line.coupon_name, line.new_product_price])).toEqual([
    ['H礼品券', '25.00'],
    ['', '25.00'],
  ])
})
