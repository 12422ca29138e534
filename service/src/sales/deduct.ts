// Takes counts from members' cards.
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq } from 'drizzle-orm'
import { lockCard } from '../members/cards'
import { emptyCard, findMember, usedUp } from '../members/ledger'
import { users_card_product } from '../members/schema'
import { Refusal, refuse, unknown, type Shop } from '../platform/shop'
import { records } from './schema'
import { payOf, plain, withStaff, type Sent } from './sent'
import { settle } from './settle'
import type { Line } from './types'

const tooFew = '剩余次数不足'

const lineOf = (product_id: Id, number: number, price?: string): Line => ({ product_id, number: String(number), price, addons: [], staffs: [] })

export async function byCounts(shop: Shop, sent: Sent<'/users/record/consume'>) {
  const { users_id, users_card_id, users_product, staff_arr = [] } = sent
  const { id, product_id } = users_card_product
  const items = await shop.tx.select({ id, product_id }).from(users_card_product).where(eq(users_card_product.users_card_id, users_card_id))
  const lines = users_product
    .filter(({ number }) => number > 0)
    .map(({ id, number, price }) => lineOf((items.find(item => item.id === id) ?? refuse(unknown)).product_id, number, price))
  if (!lines.length) refuse('请选择扣次的项目')
  return settle(shop, { ...plain, ...payOf(shop, sent), from: 'count', users_id, card: users_card_id, lines: withStaff(lines, staff_arr) })
}

/** The same for several members, all or none. */
export async function batch(shop: Shop, sent: Sent<'/MultiConsume/timesCard'>) {
  const lines = sent.products.filter(({ number }) => number > 0).map(({ product_id, number }) => lineOf(product_id, number))
  if (!lines.length) refuse('请选择扣次的项目')
  const members = []
  for (const id of [...new Set(sent.users.map(({ id }) => id))].sort((a, b) => a - b)) members.push(await findMember(shop, id))

  const short: string[] = []
  for (const { id, name } of members) {
    await settle(shop, { ...plain, ...payOf(shop, sent), from: 'batch', users_id: id, card: 'auto', lines: withStaff(lines, sent.staff_arr ?? []) }).catch(error => {
      if (!(error instanceof Refusal && error.message === tooFew)) throw error
      short.push(name)
    })
  }
  if (short.length) refuse(`${short.join('、')}${tooFew}`)
  return null
}

/** A box set without limit ends when its product is used up. */
export async function closeCard(shop: Shop, { id }: { id: Id }) {
  const { users_id } = await lockCard(shop, id, [5])
  // It belongs to the last service, so that taking that back opens the card again.
  const [last] = await shop.tx
    .select({ id: records.id })
    .from(records)
    .where(and(eq(records.users_id, users_id), eq(records.type, 2), eq(records.users_card_id, id), eq(records.refund, 0)))
    .orderBy(desc(records.id))
    .limit(1)
  await emptyCard(shop, id, { type_name: usedUp, record_id: last?.id })
  return null
}
