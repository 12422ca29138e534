// Takes a bill back, by its own rows in the ledgers.
import { CardSaleKind, ConsumptionRecordType, PaymentMethodId } from '@velmora/contract/codes'
import type { Right } from '@velmora/contract/rights'
import type { RefundCalls, Refunded } from '@velmora/contract/sales/refund'
import { day } from '@velmora/contract/time'
import type { Id, Money } from '@velmora/contract/wire'
import { and, desc, eq, gt, inArray, isNotNull, or, sql } from 'drizzle-orm'
import { unionAll } from 'drizzle-orm/pg-core'
import { z } from 'zod'
import type { OnlineSource } from '../../finance/online-ledger'
import { voidOnline } from '../../finance/online-returns'
import { takeBackCard } from '../../members/cards/new-card'
import { returnCoupons } from '../../members/coupons'
import { isOpenTo, lockMember, undoMovement } from '../../members/ledger'
import { billsThatSpent, isUsed } from '../../members/lots'
import { recountMembers } from '../../members/profile/list'
import { member_log, users } from '../../members/schema'
import { countCardSale, endOf, hasEndedSince, setBalanceEnd, setLastVisit } from '../../members/standing'
import { lockStore } from '../../platform/chain'
import type { Tx } from '../../platform/database/database'
import { sumOf } from '../../platform/database/sums'
import { dateText } from '../../platform/dates'
import { follow } from '../../platform/followers'
import { calls } from '../../platform/http/calls'
import { id } from '../../platform/input'
import { asMoney, Decimal, sum } from '../../platform/money'
import { returnPayment } from '../../platform/outside/payments'
import { payment } from '../../platform/outside/schema'
import { store } from '../../platform/schema'
import { needRight, notFound, refuse, type Shop, type SignedIn } from '../../platform/shop'
import { findGoods } from '../../stock/goods'
import { moveStock } from '../../stock/ledger'
import { stock_movement } from '../../stock/schema'
import { record_pay, record_source, records } from '../schema'
import { takeBackGrade } from './benefits'
import { depositTaken, refuseTaken } from './deposits'
import type { RecordRow } from './write-record'

const { cardSale, counts, storedValue, paid, repayment, batch } = ConsumptionRecordType
/** The bills for which a customer came, and those that can be taken back. */
const visits: ConsumptionRecordType[] = [counts, storedValue, paid, batch]
const refundable = [cardSale, repayment, ...visits]

/** Whoever may make out such a bill may take it back. */
function rightsFor({ type, open_type }: RecordRow): Right[] {
  if (type === cardSale)
    return open_type === CardSaleKind.storedValue ? ['addMoney'] : open_type === CardSaleKind.counts ? ['addCount'] : ['addCard']
  if (type === repayment) return ['returnMoney']
  return type === paid ? ['consume', 'cash'] : ['deductCard']
}

/** A refund at the counter. Of other stores' bills, operators may take back only those of members. */
export async function refund(shop: SignedIn, id: Id): Promise<Refunded> {
  const mayRefund = shop.admin.is_admin ? undefined : or(eq(records.store_id, shop.store), isNotNull(records.users_id))
  const [found] = await shop.tx
    .select()
    .from(records)
    .where(and(eq(records.id, id), isOpenTo(shop, records), mayRefund))
  if (!found) refuse(notFound)
  if (found.is_wx_order) refuse('此订单为商城订单，不可直接退单，只能通过客户主动退单操作')
  needRight(shop, ...rightsFor(found))
  const to_balance = await undoBill(shop, id)
  const [{ cash_back } = refuse(notFound)] = await shop.tx.select({ cash_back: records.cash_back }).from(records).where(eq(records.id, id))
  const ofToday = found.store_id === shop.store && dateText(found.created_at) === dateText(shop.now())
  const off_till = asMoney(sum([cash_back, ofToday ? 0 : await cashOf(shop.tx, id)]))
  const [{ online } = refuse(notFound)] = await shop.tx
    .select({ online: sumOf(payment.money) })
    .from(payment)
    .where(and(inArray(payment.id, paymentsOf(shop.tx, id)), eq(payment.state, 'returning')))
  const is_expire = (await hasEndedSince(shop, id)) ? 1 : 0
  return { cash_back, online, to_balance, off_till, deposit: await depositTaken(shop.tx, id), is_expire }
}

/** What a customer paid by scan for a bill, or in his own app for an order that it names. */
export function paymentsOf(tx: Tx, id: Id) {
  const scanned = tx.select({ id: record_pay.charge_id }).from(record_pay).where(eq(record_pay.record_id, id))
  const { source, source_id, record_id } = record_source
  // Bills call two kinds of orders otherwise than their payments do.
  const kind = sql`case ${source} when 'guest_order' then 'room' when 'mall' then 'order' else ${source} end`
  const ordered = tx
    .select({ id: payment.id })
    .from(payment)
    .innerJoin(record_source, and(eq(payment.kind, kind), eq(payment.source_id, source_id)))
    .where(eq(record_id, id))
  return unionAll(scanned, ordered)
}

async function cashOf(tx: Tx, id: Id): Promise<Money> {
  const paidInCash = and(eq(record_pay.record_id, id), eq(record_pay.payment_id, PaymentMethodId.cash))
  const [paid] = await tx
    .select({ money: sumOf(record_pay.money) })
    .from(record_pay)
    .where(paidInCash)
  return paid!.money
}

/** Whether a card can go back: nothing of it was used, and nobody has thrown it away. */
export const isWhole = async (tx: Tx, sale: Id) =>
  !(await isUsed(tx, sale)) && (await tx.$count(records, and(eq(records.id, sale), eq(records.type, cardSale)))) > 0

/** The member's history shows the bills of the current store only, and cards that his balance paid apart from the deductions. */
async function whereUsed({ tx, store: current }: Shop, sale: Id): Promise<string> {
  const bills = await tx
    .selectDistinct({ store: store.id, name: store.nickname, type: records.type })
    .from(records)
    .innerJoin(store, eq(store.id, records.store_id))
    .where(inArray(records.id, await billsThatSpent(tx, sale)))
    .orderBy(store.id)
  const here = bills.filter(bill => bill.store === current)
  if (here.length && here.every(({ type }) => type === cardSale)) return '该卡余额已用于办卡，请先在“办卡记录”中退单'
  if (!bills.length || here.length) return '该卡已有扣卡记录，请先退扣卡单'
  return `该卡在${[...new Set(bills.map(({ name }) => name))].join('、')}有扣卡记录，请先在“跨店消费”中退扣卡单`
}

/** Undoes a bill; answers what the customer had repaid of its debt, which is stored value now. */
export async function undoBill(caller: Shop, id: Id): Promise<Money> {
  const { tx } = caller
  const [{ store, users_id } = refuse(notFound)] = await tx
    .select({ store: records.store_id, users_id: records.users_id })
    .from(records)
    .where(eq(records.id, id))
  // In the order in which rooms lock them.
  await lockStore(tx, store)
  if (users_id) await lockMember(caller, users_id)
  const [record = refuse(notFound)] = await tx.select().from(records).where(eq(records.id, id)).for('no key update')
  if (record.refund) refuse('该记录已退单')
  if (!refundable.includes(record.type)) refuse('该记录不可退单')
  await refuseTaken(tx, id)
  // It is the selling store that gives back.
  const shop = { ...caller, store: record.store_id }

  if (record.type === cardSale && (await isUsed(tx, id))) refuse(await whereUsed(caller, id))
  await follow(shop, shop.hooks.beforeRefund, record)
  const moved = await tx
    .select()
    .from(member_log)
    .where(and(eq(member_log.record_id, id), eq(member_log.refund, 0)))
    // What he had spent comes back first: if he has spent what the bill gave him, that is taken from it.
    .orderBy(gt(member_log.value, '0'), desc(member_log.id))
  const repaid = []
  for (const row of moved) repaid.push(await undoMovement(shop, row))

  await tx.update(records).set({ refund: 1, refund_admin_id: caller.admin.id, refunded_at: caller.now() }).where(eq(records.id, id))
  await tx.update(record_source).set({ refund: 1 }).where(eq(record_source.record_id, id))
  await returnCoupons(shop, id)
  const charges = await tx
    .select({ id: record_pay.charge_id })
    .from(record_pay)
    .where(and(eq(record_pay.record_id, id), isNotNull(record_pay.charge_id)))
  for (const charge of charges) await returnPaid(shop, id, 'charge', charge.id!)

  if (users_id) await restoreMember(shop, record)
  await follow(shop, shop.hooks.afterRefund, record)
  await restock(caller, record)
  return asMoney(sum(repaid))
}

/** No provider pays back what is a year old. */
const returnable = 364 * day

/**
 * Gives back what the customer had paid online for a bill that is taken back. Once the store has withdrawn that money, or the provider keeps it,
 * it hands him the same in cash, and the bill says so.
 */
export async function returnPaid(shop: Shop, record_id: Id, source: OnlineSource, source_id: Id) {
  const cash_back = await voidOnline(shop, source, source_id, new Date(shop.now().getTime() - returnable))
  if (Number(cash_back)) await shop.tx.update(records).set({ cash_back }).where(eq(records.id, record_id))
  else await returnPayment(shop, source, source_id)
}

/** The goods stay where the customer brings them back, if that store sells them, too. */
async function restock(caller: Shop, { id: record_id, store_id }: RecordRow) {
  const taken = await caller.tx
    .select()
    .from(stock_movement)
    .where(and(eq(stock_movement.source, 'record'), eq(stock_movement.source_id, record_id)))
  const ids = taken.map(({ product_id }) => product_id)
  const soldHere = await findGoods(caller, ids)
  const movement = { type_name: '退单', source: 'refund', source_id: record_id }
  await moveStock(
    ids.every(id => soldHere.has(id)) ? caller : { ...caller, store: store_id },
    taken.map(({ product_id, num }) => ({ ...movement, product_id, num: new Decimal(num).neg().toString() })),
  )
}

/** The member is as if the bill had never been: without the card, the grade and the visit that came with it. */
async function restoreMember(shop: Shop, record: RecordRow) {
  const { tx } = shop
  const { users_id, users_card_id, type } = record
  if (type === ConsumptionRecordType.cardSale) {
    await takeBackCard(shop, users_card_id!)
    await countCardSale(tx, users_id!, -1)
    recountMembers(shop)
  } else if (visits.includes(type)) {
    const last = tx
      .select({ at: sql`max(${records.created_at})` })
      .from(records)
      .where(and(eq(records.users_id, users_id!), inArray(records.type, visits), eq(records.refund, 0)))
    await setLastVisit(tx, users_id!, sql`(${last})`)
  }
  await takeBackGrade(shop, users_id!, grade => grade.record === record.id)
  await restoreBalanceEnd(tx, record)
}

/** Until when stored value is good without this sale, whatever was sold since. An end that was set by hand since then stays. */
async function restoreBalanceEnd(tx: Tx, { id, users_id, valid_date: refundedEnd }: RecordRow) {
  if (!refundedEnd) return
  const later = await tx
    .select({ id: records.id, end: records.valid_date })
    .from(records)
    .where(and(eq(records.users_id, users_id!), gt(records.id, id), eq(records.refund, 0), isNotNull(records.valid_date)))
    .orderBy(records.id)
  let [oldEnd, newEnd] = [endOf(refundedEnd), refundedEnd.before]
  for (const [place, { id, end }] of later.entries()) {
    if (end!.before !== oldEnd) return
    const valid_date = { ...end!, before: newEnd, joins: end!.joins && (place > 0 || refundedEnd.joins) }
    await tx.update(records).set({ valid_date }).where(eq(records.id, id))
    ;[oldEnd, newEnd] = [endOf(end!), endOf(valid_date)]
  }
  const [member] = await tx.select({ end: users.valid_date }).from(users).where(eq(users.id, users_id!))
  if ((member!.end?.toJSON() ?? null) === oldEnd) await setBalanceEnd(tx, users_id!, newEnd)
}

export default calls<RefundCalls>({
  '/log/refund': {
    writes: true,
    anybody: 'what was sent says which right it takes',
    input: z.object({ id }),
    run: (shop, { id }) => refund(shop, id),
  },
})
