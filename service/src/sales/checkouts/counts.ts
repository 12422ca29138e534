// Takes counts from members' cards.
import { CardKind, ConsumptionRecordType } from '@velmora/contract/codes'
import type { CountCalls } from '@velmora/contract/sales/counts'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq } from 'drizzle-orm'
import { z } from 'zod'
import { product } from '../../items/schema'
import { lockCard } from '../../members/cards/cards'
import { emptyCard, serveMember, usedUpEntry } from '../../members/ledger'
import { users_card, users_card_product } from '../../members/schema'
import { idsOf } from '../../platform/database/rows'
import { calls } from '../../platform/http/calls'
import { id, json, lines, maybe, money, text, units } from '../../platform/input'
import { notFound, Refusal, refuse, type Shop } from '../../platform/shop'
import { records } from '../schema'
import { settle } from '../settle/settle'
import type { Line } from '../types'
import { nothingChosen, payOf, sentInfo, sentStaff, withStaff, type Sent } from './input'

const countedLine = (product_id: Id, number: number): Line => ({ product_id, number: String(number), addons: [], staffs: [] })

async function deductCounts(shop: Shop, sent: Sent<'/users/record/consume'>) {
  const { users_id, users_card_id, users_product, staff_arr = [] } = sent
  const { id, product_id } = users_card_product
  const items = await shop.tx
    .select({ id, product_id, card_type: users_card.card_type, list: product.price })
    .from(users_card_product)
    .innerJoin(users_card, eq(users_card.id, users_card_product.users_card_id))
    .innerJoin(product, eq(product.id, product_id))
    .where(eq(users_card.id, users_card_id))
  const lines = users_product
    .filter(({ number }) => number > 0)
    .map(({ id, number, price }) => {
      const { product_id, card_type, list } = items.find(item => item.id === id) ?? refuse(notFound)
      if (card_type !== CardKind.choice) return countedLine(product_id, number)
      // Whoever served is rewarded by it.
      if (Number(price ?? 0) > Number(list) && !shop.can('mCommission')) refuse('本次售价不能高于原价')
      return { ...countedLine(product_id, number), price }
    })
  if (!lines.length) refuse('请选择扣次的项目')
  return settle(shop, {
    ...nothingChosen,
    ...payOf(shop, sent),
    from: 'count',
    users_id,
    card: users_card_id,
    lines: withStaff(lines, staff_arr),
  })
}

/** The same for several members, all or none. */
async function deductFromAll(shop: Shop, sent: Sent<'/MultiConsume/timesCard'>) {
  const lines = sent.products.filter(({ number }) => number > 0).map(({ product_id, number }) => countedLine(product_id, number))
  if (!sent.users.length) refuse('请选择会员')
  if (!lines.length) refuse('请选择扣次的项目')
  const members = []
  for (const id of [...new Set(idsOf(sent.users))].sort((a, b) => a - b)) members.push(await serveMember(shop, id))

  /** Who cannot pay, by why. */
  const short = new Map<string, typeof members>()
  for (const member of members) {
    await settle(shop, {
      ...nothingChosen,
      ...payOf(shop, sent),
      from: 'batch',
      users_id: member.id,
      card: 'auto',
      lines: withStaff(lines, sent.staff_arr ?? []),
    }).catch(error => {
      if (!(error instanceof Refusal && error.reason === 'too few counts')) throw error
      short.set(error.message, [...(short.get(error.message) ?? []), member])
    })
  }
  if (short.size)
    refuse([...short].map(([why, members]) => members.map(({ name }) => name).join('、') + why).join('；'), {
      reason: 'too few counts',
      data: { users: idsOf([...short.values()].flat()) },
    })
  return null
}

/** A box set without limit ends when its product is used up. */
async function closeCard(shop: Shop, { id }: { id: Id }) {
  const { users_id } = await lockCard(shop, id, [CardKind.boxSet])
  // It belongs to the last service, so that taking that back opens the card again.
  const [last] = await shop.tx
    .select({ id: records.id })
    .from(records)
    .where(
      and(
        eq(records.users_id, users_id),
        eq(records.type, ConsumptionRecordType.counts),
        eq(records.users_card_id, id),
        eq(records.refund, 0),
      ),
    )
    .orderBy(desc(records.id))
    .limit(1)
  await emptyCard(shop, id, { type_name: usedUpEntry, record_id: last?.id })
  return null
}

export default calls<CountCalls>({
  '/users/record/consume': {
    writes: true,
    right: 'deductCard',
    input: z.object({
      ...sentInfo,
      users_id: id,
      users_card_id: id,
      users_product: json(lines(z.object({ id, number: units, price: maybe(money) })), []),
      staff_arr: sentStaff,
    }),
    run: deductCounts,
  },
  '/MultiConsume/timesCard': {
    writes: true,
    right: 'deductCard',
    input: z.object({
      ...sentInfo,
      users: json(lines(z.object({ id, name: text(100) })), []),
      products: json(lines(z.object({ product_id: id, number: units })), []),
      staff_arr: sentStaff,
    }),
    run: deductFromAll,
  },
  '/users/card/close': { writes: true, right: 'deductCard', input: z.object({ id }), run: closeCard },
})
