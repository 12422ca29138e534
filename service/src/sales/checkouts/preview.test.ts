import type { CardKind } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { beforeAll, expect, test } from 'vitest'
import { card_types } from '../../cards/schema'
import { moveMember } from '../../members/ledger'
import { users_card, users_card_product } from '../../members/schema'
import { staff } from '../../staff/schema'
import { saveCommissionSettings } from '../../staff/settings'
import { exampleShop } from '../testing'

const { shop, db, S, T, H, A, B, level, member, reward } = await exampleShop()
const store_id = shop.store
beforeAll(() => shop.inside(shop => saveCommissionSettings(shop, { royalty_method: 2, fkk_switch: 1 })))

const text = JSON.stringify
const servedBy = (...ids: Id[]) => ids.map(id => ({ id, is_zd: '0', self: 0, money: '' }))
const line = (product_id: Id, price: string, number: number | string = 1) => ({ product_id, price, number, staff: servedBy(A, B) })
const previewOf = async (sent: object) => {
  const lines = await shop.call('/productSet/goodsInfo', sent)
  return lines.map(({ product, staff }) => [product.id, ...staff.map(person => person.money)])
}

test('every line comes back with its item and what its staff would earn', async () => {
  const products = text([line(S, '85.00'), line(H, '25.00', '2'), { ...line(T, '80.00'), staff: [] }])
  const [first, , last] = await shop.call('/productSet/goodsInfo', { type: 'fast', products })
  expect(first).toMatchObject({
    product: { id: S },
    staff: [
      { id: A, name: 'A', job: { name: 'A' }, is_zd: 0, money: '8.50', achievement: '85.00' },
      { id: B, money: '4.25' },
    ],
  })
  expect(last).toEqual({ product: { id: T }, staff: [] })
  expect(await previewOf({ type: 'fast', products: '[]' })).toEqual([])
  expect(await previewOf({ type: 'check', products: text([{ id: H, number: 2, price: '20', staff: [{ id: A }] }]) })).toEqual([[H, '4.00']])
})

test('whole amounts and card sales have rules of their own', async () => {
  const money = text({ price: '190.00', staff: servedBy(A) })
  expect(await previewOf({ type: 'zd', money })).toEqual([[null, '19.00']])
  expect(await previewOf({ type: 'open', event: 3, card: money })).toEqual([[null, '19.00']])
  const [type] = await db.insert(card_types).values({ store_id, type: 1, name: '十次卡', price: '500' }).returning()
  await reward(3, type!.id)
  expect(
    await previewOf({
      type: 'open',
      event: 1,
      card_id: type!.id,
      card: text({ card_id: type!.id, price: 450, number: 1, staff: servedBy(A) }),
    }),
  ).toEqual([[type!.id, '45.00']])
})

test('a deduction goes by the card that pays: counts by list prices, any-item cards by the price of the sale', async () => {
  const users_id = await member('X')
  const [person] = await db.select().from(staff).where(eq(staff.id, A))
  const holdCard = async (card_type: CardKind, card: object = {}) => {
    const [type] = await db.insert(card_types).values({ store_id, type: card_type, name: '卡' }).returning()
    const [held] = await db.insert(users_card).values({ store_id, users_id, card_id: type!.id, card_type, card }).returning()
    await db.insert(users_card_product).values({ store_id, users_card_id: held!.id, product_id: T, number: 9 })
    return type!.id
  }
  await holdCard(3)
  await holdCard(7)
  const box = await holdCard(5, { job_set: [{ job_id: person!.job_id, money: '30.00', zd_money: '0' }] })
  const products = text([line(T, '60.00')])
  expect(await previewOf({ type: 'consume', event: 1, users_id, card_type: 3, products })).toEqual([[T, '8.00', '4.00']])
  expect(await previewOf({ type: 'consume', event: 1, users_id, card_type: 7, products })).toEqual([[T, '6.00', '3.00']])
  expect(await previewOf({ type: 'consume', event: 2, users_id, products })).toEqual([[T, '6.00', '3.00']])
  expect(
    await previewOf({ type: 'consume', event: 3, users_id, card: text({ product_id: T, number: 2, card_id: box, staff: servedBy(A, B) }) }),
  ).toEqual([[T, '60.00', '0.00']])
})

test('where the list price counts, stored value still counts for what the customer paid for it', async () => {
  const users_id = await member('half', { level_id: level })
  await shop.inside(async shop => {
    await saveCommissionSettings(shop, { royalty_method: 1, royalty_method_cck: 1 })
    await moveMember(shop, { users_id, field: 'money', value: 400, paid: '200.00', type_name: '充值' })
  })
  const typed = { type: 'zd', card_type: 2, money: text({ price: '100.00', charged: '95.00', staff: servedBy(A) }) }
  const service = { type: 'consume', event: 2, products: text([{ ...line(S, '100.00'), charged: '85.00', staff: servedBy(A) }]) }
  for (const [asked, sold, earned] of [
    [typed, { consumption_amount: '100', staff_arr_all: text([{ staff_id: A }]) }, '4.75'],
    [service, { products: text([{ id: S, number: 1 }]), staff_arr: text([{ product_id: S, staff_id: A }]) }, '4.25'],
  ] as const) {
    expect((await previewOf({ users_id, ...asked }))[0]![1]).toBe(earned)
    const { id } = await shop.call('/users/record/consume/money', { users_id, ...sold })
    expect((await shop.call('/log/infoPc', { id })).commission[0]!.total_money).toBe(earned)
  }
})
