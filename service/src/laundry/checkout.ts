// What washing costs, and how it is paid: at once, or when the clothes are picked up.
import { CardKind, CouponType } from '@velmora/contract/codes'
import type {
  LaundryBill,
  LaundryChoices,
  LaundryCheckoutCalls,
  LaundryQuote,
  SentGarment,
  TakenHangers,
} from '@velmora/contract/laundry/orders'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, inArray, sql } from 'drizzle-orm'
import { z } from 'zod'
import { buyerOf } from '../members/ledger'
import { memberRecords } from '../members/profile/record'
import { idsOf } from '../platform/database/rows'
import { follower } from '../platform/followers'
import { calls, type Read } from '../platform/http/calls'
import { flag, id, json, lines, maybe, money, oneOrTwo, text } from '../platform/input'
import { asMoney, Decimal, sum } from '../platform/money'
import { notFound, refuse, type Shop } from '../platform/shop'
import { paidBill, payOf, sentChoices, sentDeposits, sentInfo, sentPayment } from '../sales/checkouts/input'
import { orderBill, quoteOrder, type Order } from '../sales/checkouts/orders'
import { catalogueOf } from '../sales/price/quote'
import { records } from '../sales/schema'
import { refuseOutdated } from '../sales/settle/charge'
import { settleBill } from '../sales/settle/settle'
import { settledBy } from '../sales/settle/write-record'
import type { Line } from '../sales/types'
import { hang } from './hangers'
import { lockOrder, ownOrder, priceOf, source } from './orders'
import { clothes_garment, clothes_order, clothes_param } from './schema'

const settled = '该订单已结账'

/** The garments that are to be paid, with their add-ons as the laundry offers them; and, of an order in the shop, as they were agreed on. */
async function garmentsOf(shop: Shop, { id: order_id, products }: Pick<Read<LaundryChoices>, 'id' | 'products'>) {
  const { tx, store } = shop
  if (!products.length) refuse('请选择商品')
  const stored = order_id
    ? await tx
        .select()
        .from(clothes_garment)
        .where(and(eq(clothes_garment.order_id, order_id), eq(clothes_garment.store_id, store)))
        .orderBy(clothes_garment.id)
    : []
  // Once taken in they are paid, whatever the store offers by then.
  if (!order_id)
    await catalogueOf(
      shop,
      products.map(({ product_id, labels: addons = [] }) => ({ product_id, addons })),
    )
  // An order is paid as a whole.
  if (order_id && (stored.length !== products.length || stored.some(({ id }) => !products.some(one => one.id === id)))) refuse(notFound)
  const addonIds = products.flatMap(({ addons = [] }) => idsOf(addons))
  const offered = addonIds.length
    ? await tx
        .select({ id: clothes_param.id, name: clothes_param.name, price: clothes_param.price })
        .from(clothes_param)
        .where(and(inArray(clothes_param.id, addonIds), eq(clothes_param.store_id, store)))
    : []
  return products.map(sent => {
    const before = stored.find(({ id }) => id === sent.id)
    const addons = (sent.addons ?? before?.addons ?? []).map(
      ({ id }) => before?.addons.find(one => one.id === id) ?? offered.find(one => one.id === id) ?? refuse(notFound),
    )
    const changed = sent.typed === undefined ? before && !!sent.users_product : sent.typed === 1
    // What the phone shows of a stored garment may hold its add-ons, or have been lowered by a coupon.
    return before && !changed
      ? { sent, before, addons, typed: !before.agreed, price: before.agreed ?? before.price }
      : { sent, before, addons, typed: changed, price: asMoney(sent.price) }
  })
}

type Priced = Awaited<ReturnType<typeof garmentsOf>>

type Came = Pick<Order, 'came_at'>

/** Each garment is a line, and so is what comes on top of its washing. */
function orderOf(sent: Read<LaundryChoices> & Came, garments: Priced): Order {
  const unitLine = { number: '1', staffs: [], addons: [] }
  const washed = garments.map(({ sent: { product_id, labels = [] }, before, price, typed }): Line => ({
    ...unitLine,
    addons: before ? [] : labels,
    product_id: before?.product_id ?? product_id,
    ...(before && { asked: { price: before.old_price, vip_price: null } }),
    ...(before && !typed ? { agreed: price, typed: false } : { price, typed }),
  }))
  const extras = garments.flatMap(({ addons }) => addons.map(({ name, price }): Line => ({ ...unitLine, name, price, typed: true })))
  return { ...sent, from: 'laundry', lines: [...washed, ...extras] }
}

/** Stored clothes are paid by whoever brought them, with what was good when they came. */
async function asBrought<Sent extends Pick<Read<LaundryChoices>, 'id' | 'users_id'>>(shop: Shop, sent: Sent): Promise<Sent & Came> {
  if (!sent.id) return sent
  const [order] = await shop.tx.select().from(clothes_order).where(ownOrder(shop, sent.id))
  return { ...sent, came_at: order?.created_at, users_id: order && (await buyerOf(shop, order.users_id)) }
}

async function preview(shop: Shop, choices: Read<LaundryChoices>): Promise<LaundryQuote> {
  // Before anybody charges the customer again.
  if (choices.id && (await shop.tx.$count(clothes_order, and(ownOrder(shop, choices.id), eq(clothes_order.payment_status, 1)))))
    refuse(settled)
  const sent = await asBrought(shop, choices)
  const garments = await garmentsOf(shop, sent)
  const { units, quoted, ...quote } = await quoteOrder(shop, orderOf(sent, garments))
  const [user = null] = sent.users_id ? await memberRecords(shop, [sent.users_id]) : []
  const balance = quoted.stored.find(({ card }) =>
    quoted.lines.some(({ use_card }) => use_card?.id === card && use_card.card_type === CardKind.value),
  )
  return {
    ...quote,
    user,
    total: asMoney(sum(quoted.lines.map(({ level_price, number }) => new Decimal(level_price).times(number)))),
    current_balance: quoted.memberHad.balance,
    used_balance: balance?.money ?? '0.00',
    surplus_balance: balance?.left ?? quoted.memberHad.balance,
    products: garments.map(({ addons, before, typed }, place) => {
      const { product_id, price: left, old_price: listed, use_card, use_coupon_id, use_coupon_name, use_coupon_type } = units[place]!
      const coupon = (type: CouponType) => (use_coupon_type === type && use_coupon_id ? { id: use_coupon_id } : '')
      return {
        addons,
        use_coupon_name,
        use_coupon_type,
        // A typed price comes back as it was sent: what its coupon leaves of it would be charged without the coupon.
        price: typed ? quoted.lines[place]!.level_price : left,
        old_price: before?.old_price ?? listed,
        product_id: product_id!,
        addon_price: priceOf(addons),
        coupon_gift: coupon(CouponType.gift),
        coupon_bargain_price: coupon(CouponType.specialPrice),
        use_card: use_card ?? '',
      }
    }),
  }
}

const notes = ['brand', 'color', 'size', 'damage', 'damageimage', 'result', 'demand', 'attach', 'remark'] as const
const notesOf = (garment: SentGarment) =>
  Object.fromEntries(notes.flatMap(name => (garment[name] === undefined ? [] : [[name, garment[name]]])))

/** Takes clothes in; with `payment` 0 they are paid when they are picked up. */
async function takeIn(shop: Shop, sent: Read<LaundryBill>): Promise<TakenHangers> {
  const { tx, store: store_id, admin, now } = shop
  const garments = await garmentsOf(shop, { products: sent.products })
  // What a card would pay now, it may not when they are picked up.
  const { units, quoted } = await quoteOrder(shop, { ...orderOf(sent, garments), use_card: 0 })
  const [order] = await tx
    .insert(clothes_order)
    .values({
      store_id,
      admin_id: admin.id,
      users_id: sent.users_id,
      clothes_count: garments.length,
      created_at: now(),
      old_price: asMoney(sum(garments.map((_, place) => units[place]!.old_price))),
    })
    .returning()
  const rows = await tx
    .insert(clothes_garment)
    .values(
      garments.map(({ sent, addons }, place) => {
        const { old_price, product } = units[place]!
        const { name: product_name, attr_name, image: images } = product!
        const { level_price: price, typed } = quoted.lines[place]!
        return {
          ...notesOf(sent),
          store_id,
          order_id: order!.id,
          product_id: sent.product_id,
          product_name,
          attr_name,
          images,
          addons,
          old_price,
          // Whoever pays later keeps his coupon until then.
          price,
          agreed: typed ? null : price,
        }
      }),
    )
    .returning({ id: clothes_garment.id })
  if (sent.payment) await pay(shop, order!.id, sent, garments, rows)
  return { id: order!.id, taken: await hang(shop, hung(rows, garments)) }
}

const hung = (rows: { id: Id }[], garments: Priced) =>
  garments.flatMap(({ sent: { stand_number } }, place) => (stand_number ? [{ id: rows[place]!.id, hanger: stand_number }] : []))

async function pay(shop: Shop, id: Id, sent: Read<LaundryBill> & Came, garments: Priced, rows: { id: Id }[]) {
  // The member's balance would pay a new price unseen.
  if (garments.some(({ sent, addons }) => sent.addons?.some(({ price }, place) => Number(price) !== Number(addons[place]!.price))))
    refuseOutdated(shop, sent.payment_method)
  // What a phone leaves out by now, the customer did not choose.
  const order = { ...orderOf(sent, garments), secend: 2 }
  const bill = { ...orderBill(order), ...payOf(shop, sent), sources: [{ source, id }] }
  const { record, quoted } = await settleBill(shop, bill)
  for (const [place, { id }] of rows.entries())
    await shop.tx.update(clothes_garment).set({ price: quoted.lines[place]!.level_price }).where(eq(clothes_garment.id, id))
  const [booked] = await shop.tx
    .select({ money: sql<Money>`${records.real_collect} + ${records.deposit} + ${records.use_money}` })
    .from(records)
    .where(eq(records.id, record.id))
  await shop.tx.update(clothes_order).set({ payment_status: 1, real_price: booked!.money }).where(eq(clothes_order.id, id))
}

/** Pays clothes that are picked up, with whatever has been changed of them by then. */
async function payLater(shop: Shop, sent: Read<LaundryBill>): Promise<TakenHangers> {
  const order = await lockOrder(shop, sent.id || refuse(notFound))
  if (order.payment_status) refuse(settled)
  const whose = await asBrought(shop, sent)
  const garments = await garmentsOf(shop, whose)
  for (const { sent, before, addons, price, typed } of garments)
    await shop.tx
      .update(clothes_garment)
      .set({ ...notesOf(sent), addons, agreed: typed ? null : price })
      .where(eq(clothes_garment.id, before!.id))
  const rows = garments.map(({ before }) => before!)
  await pay(shop, order.id, whose, garments, rows)
  const inShop = garments.filter(({ before }) => before!.status === 0)
  return {
    id: order.id,
    taken: await hang(
      shop,
      hung(
        inShop.map(({ before }) => before!),
        inShop,
      ),
    ),
  }
}

/** After a refund the clothes wait for their payment again. */
export const reopenAfterRefund = follower({
  name: 'laundry orders',
  find: ({ tx }, { id }) => settledBy(tx, id, source),
  async run({ tx }, _, orders) {
    await tx.update(clothes_order).set({ payment_status: 0, real_price: '0.00' }).where(inArray(clothes_order.id, orders))
    await tx
      .update(clothes_garment)
      .set({ price: sql`coalesce(agreed, price)` })
      .where(inArray(clothes_garment.order_id, orders))
  },
})

const note = (max: number) => text(max).optional()
const garment = z.object({
  id: maybe(id),
  product_id: id,
  labels: lines(id).optional(),
  price: money,
  addons: lines(z.object({ id, name: text(50), price: money }), 50).optional(),
  stand_number: maybe(id),
  typed: flag.optional(),
  users_product: z.looseObject({}).optional(),
  brand: note(50),
  color: note(50),
  size: note(50),
  damage: note(1000),
  damageimage: note(5000),
  result: note(500),
  demand: note(500),
  attach: note(500),
  remark: note(500),
})
const choices = {
  ...sentChoices,
  id: maybe(id),
  users_id: maybe(id),
  products: json(lines(garment), []),
  use_card: flag.optional(),
  secend: maybe(oneOrTwo),
}
const bill = z.object({ ...sentInfo, ...sentPayment, ...sentDeposits, ...choices, payment: flag })
const told = ({ taken }: TakenHangers) => (taken.length ? `消费成功，${taken.join('、')}已被占用，未上挂` : '')

export default calls<LaundryCheckoutCalls>({
  '/clothes/preview': { input: z.object(choices), run: preview },
  '/clothes/order': { ...paidBill, right: 'deductCard', done: told, input: bill, run: takeIn },
  '/clothes/payment': { ...paidBill, right: 'deductCard', done: told, input: bill, run: payLater },
})
