// Shows what staff would earn with a bill that is still open.
import { CardKind, CardSaleKind, CardThatPays, ProductKind } from '@velmora/contract/codes'
import type { LineStaff, SentStaff } from '@velmora/contract/sales/bill'
import type { CommissionCalls, ServedLine } from '@velmora/contract/sales/commission'
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, isNull } from 'drizzle-orm'
import { z } from 'zod'
import { card_types } from '../../cards/schema'
import { mall_order, mall_order_product } from '../../mall/schema'
import { isOpenTo } from '../../members/ledger'
import { users_card, users_card_product } from '../../members/schema'
import { isVisible } from '../../platform/database/visible'
import { calls, type Read } from '../../platform/http/calls'
import { code, id, json, maybe, money, optionalId } from '../../platform/input'
import { asMoney } from '../../platform/money'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { reckonCommissions, type Work } from '../../staff/commission'
import { job, staff } from '../../staff/schema'
import { cardSales } from '../../staff/work'
import { atListPrice } from '../price/lines'
import { catalogueOf } from '../price/quote'
import { sentLine, sentPeople } from './input'

const line = sentLine
  .extend({ product_id: id.optional(), id: id.optional(), charged: maybe(money), staff: sentPeople })
  // The mall names an item by its id.
  .transform(({ id = 0, product_id = id, ...line }) => ({ ...line, product_id }))
const wholeAmount = json(
  z
    .object({
      product_id: id.optional(),
      card_id: id.optional(),
      price: money,
      charged: maybe(money),
      number: money.default('1'),
      staff: sentPeople,
    })
    .nullable(),
  null,
)

export default calls<CommissionCalls>({
  '/productSet/goodsInfo': {
    input: z.object({
      type: z.enum(['consume', 'fkk', 'fast', 'zd', 'open', 'check']),
      event: maybe(code({ ...CardThatPays, ...CardSaleKind })),
      order_id: maybe(id),
      users_id: optionalId,
      products: json(z.array(line), []),
      card: wholeAmount,
      money: wholeAmount,
      card_id: optionalId,
      card_type: maybe(code(CardKind)),
    }),
    run: preview,
  },
})

type Sent = Read<CommissionCalls['/productSet/goodsInfo']['sent']>

async function preview(shop: Shop, sent: Sent) {
  const work = sent.type === 'zd' || sent.type === 'open' ? [await wholeBill(shop, sent)] : await workOfLines(shop, sent)
  const earned = await reckonCommissions(shop, work)
  const ids = work.flatMap(one => one.staffs.map(person => person.staff_id))
  const employees = ids.length
    ? await shop.tx
        .select({ id: staff.id, name: staff.name, avatar: staff.avatar, job_id: staff.job_id, job: { name: job.name } })
        .from(staff)
        .leftJoin(job, eq(job.id, staff.job_id))
        .where(inArray(staff.id, ids))
    : []
  return work.map(({ id = null }, place) => ({
    product: { id },
    staff: earned[place]!.map(({ staff_id, is_zd, self, money = '0.00', achievement = '0.00' }): LineStaff => {
      const person = employees.find(one => one.id === staff_id)!
      return { ...person, job: person.job ?? { name: '' }, is_zd, self, money, achievement }
    }),
  }))
}

const staffsOf = (sent: SentStaff[] = []) => sent.map(({ id, is_zd, self }) => ({ staff_id: id, is_zd, self }))

/** A typed amount, or a card sold or topped up. */
async function wholeBill(shop: Shop, sent: Sent): Promise<Work> {
  const { price = '0.00', charged = price, staff } = sent.money ?? sent.card ?? {}
  const amount = { list: price, price: charged, number: '1', staffs: staffsOf(staff) }
  if (sent.type === 'zd')
    return { kind: 'typedAmount', ...amount, card: sent.card_type ? (await cardsOf(shop, sent, [sent.card_type]))() : undefined }
  const kind = cardSales[sent.event as CardSaleKind] ?? 'valueSold'
  if (kind !== 'cardSold') return { kind, ...amount }
  const [card] = await shop.tx
    .select({ id: card_types.id, list: card_types.price })
    .from(card_types)
    .where(and(eq(card_types.id, sent.card_id ?? sent.card?.card_id ?? 0), isVisible(shop, 'card', card_types.store_id)))
  return { kind, ...amount, ...(card ?? refuse(notFound)) }
}

const payingKinds: Record<CardThatPays, CardKind[]> = {
  [CardThatPays.counts]: [CardKind.duration, CardKind.count, CardKind.choice],
  [CardThatPays.balance]: [CardKind.value],
  [CardThatPays.boxSet]: [CardKind.boxSet],
  [CardThatPays.discount]: [CardKind.discount],
}

async function workOfLines(shop: Shop, sent: Sent): Promise<Work[]> {
  const box = sent.event === CardThatPays.boxSet ? sent.card : undefined
  const lines: ServedLine[] = box ? [{ ...box, product_id: box.product_id ?? 0, addons: [] }] : (sent.products ?? [])
  const catalogue = await catalogueOf(shop, lines, sent.users_id ?? undefined)
  const kinds = payingKinds[(sent.event ?? CardThatPays.counts) as CardThatPays] ?? []
  const card =
    sent.type === 'consume'
      ? await cardsOf(shop, sent, sent.card_type && kinds.includes(sent.card_type) ? [sent.card_type] : kinds)
      : () => undefined
  const paid = sent.type === 'check' && sent.order_id ? await pricesPaid(shop, sent.order_id) : undefined
  return lines.map((line, index) => {
    const { list, item } = atListPrice({ ...line, price: undefined, number: String(line.number), staffs: [] }, index, catalogue)
    const price = paid ? (paid.get(line.product_id) ?? refuse(notFound)) : (line.charged ?? line.price ?? asMoney(list))
    return {
      kind: box ? 'boxSetService' : item!.type === ProductKind.goods ? 'goods' : 'service',
      id: line.product_id,
      // What the mall hands out counts for what was paid there, and a service of a box set has no price.
      list: sent.type === 'check' || box ? price : asMoney(list),
      price,
      number: String(line.number),
      card: card(line.product_id),
      staffs: staffsOf(line.staff),
    }
  })
}

/** Of each item of an order of the online mall. */
async function pricesPaid({ tx, store }: Shop, order_id: Id) {
  const rows = await tx
    .select({ id: mall_order_product.product_id, price: mall_order_product.data_price })
    .from(mall_order_product)
    .innerJoin(mall_order, eq(mall_order.id, mall_order_product.order_id))
    .where(and(eq(mall_order.id, order_id), eq(mall_order.store_id, store)))
  return new Map(rows.map(({ id, price }) => [id, price]))
}

/** Finds the member's card that would pay, by its type or its own id where one was chosen; 0 for one that he does not hold. */
async function cardsOf(shop: Shop, { users_id, card_id, card }: Sent, kinds: CardKind[]): Promise<(product_id?: Id) => Id> {
  const held = users_id
    ? await shop.tx
        .select({
          id: users_card.id,
          card_id: users_card.card_id,
          card_type: users_card.card_type,
          product_id: users_card_product.product_id,
        })
        .from(users_card)
        .leftJoin(users_card_product, eq(users_card_product.users_card_id, users_card.id))
        .where(
          and(
            eq(users_card.users_id, users_id),
            isNull(users_card.deleted_at),
            inArray(users_card.card_type, kinds),
            isOpenTo(shop, users_card),
          ),
        )
        .orderBy(users_card.end_time, users_card.id)
    : []
  held.sort((a, b) => kinds.indexOf(a.card_type) - kinds.indexOf(b.card_type))
  const chosen = card_id ?? card?.card_id
  return product_id => {
    const fitting = held.filter(one => one.product_id === null || one.product_id === product_id)
    const named = fitting.find(one => one.card_id === chosen) ?? fitting.find(one => one.id === chosen)
    return (named ?? fitting[0])?.id ?? 0
  }
}
