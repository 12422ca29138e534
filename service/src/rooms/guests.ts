// Guests order by the code of their room, outside this app, and pay at once where the store wants that.
import { PaymentMethodId } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray } from 'drizzle-orm'
import { z } from 'zod'
import { bookOnline, payeeOf } from '../finance/online-ledger'
import { onSale } from '../items/catalogue'
import { product } from '../items/schema'
import { lockStore } from '../platform/chain'
import { ownRows } from '../platform/database/rows'
import { follower } from '../platform/followers'
import { text } from '../platform/input'
import { asMoney, Decimal, sum } from '../platform/money'
import { act } from '../platform/outside/acts'
import { customerPayment } from '../platform/outside/in-app'
import { store } from '../platform/schema'
import { refuse, type Shop } from '../platform/shop'
import { nothingChosen } from '../sales/checkouts/input'
import { record_source } from '../sales/schema'
import { returnPaid } from '../sales/settle/refund'
import { settle } from '../sales/settle/settle'
import { settledBy } from '../sales/settle/write-record'
import { commission } from '../staff/schema'
import { addLines, lockOrder, updateOrder } from './change'
import { codeText } from './places'
import { ordersWhere, running } from './read'
import { guest_order, room, room_order, type StoredLine } from './schema'

/** A sale of its own, whose lines come to the room's order as paid. */
const payOrder = customerPayment('room', async (shop, id, payee) => {
  const { tx, now } = shop
  await lockStore(tx, shop.store)
  const [guest] = await tx.select().from(guest_order).where(eq(guest_order.id, id))
  // His store may have been emptied since.
  const { lines, money, order_id } = guest ?? refuse('该订单已失效')
  const [order] = await ordersWhere(shop, and(eq(room_order.id, order_id), running))
  if (!order) refuse('该房台已结账')
  await settle(shop, {
    ...nothingChosen,
    from: 'room',
    use_balance: false,
    created_at: now(),
    due: money,
    pay: [{ id: PaymentMethodId.wechat, money }],
    // At the price that he has seen, whatever the catalogue says by now.
    lines: lines.map(({ product_id, number, paid }) => ({
      product_id,
      number: String(number),
      price: paid,
      typed: true,
      addons: [],
      staffs: [],
    })),
    sources: [{ source: 'guest_order', id }],
    info: { extra: order.name, remark: '点单码' },
  })
  await bookOnline(shop, { source: 'room', source_id: id, value: money, payee })
  await addLines(shop, order.row, lines)
})

export const orderByCode = act({
  who: '顾客',
  what: '扫码点单',
  fields: { code: '扫码得到的网址', items: '商品名称，多个用逗号隔开' },
  input: z.object({ code: text(500, 1, '请填写点单码'), items: text(500, 1, '请选择商品项目') }),
  async run(outsider, { code, items }) {
    const { tx, store: storeId, now } = outsider
    const [place] = await tx
      .select()
      .from(room)
      .where(and(ownRows(outsider, room), eq(room.secret, code.split('/').at(-1)!)))
    if (!place || !code.endsWith(codeText(place))) refuse('点单码无效')
    const { row, name } = await lockOrder(outsider, place.id)
    const wanted = items.split(/[,，、]/).map(item => item.trim())
    const found = await tx
      .select({ id: product.id, name: product.name, price: product.price, vip_price: product.vip_price })
      .from(product)
      .where(and(inArray(product.name, wanted), await onSale(outsider)))
    const chosen = wanted.map(item => found.find(({ name }) => name === item) ?? refuse(`没有${item}`))
    const [settings] = await tx.select({ pays: store.qrcode_order_pay }).from(store).where(eq(store.id, storeId))
    const lines = chosen.map(({ id, price, vip_price }): StoredLine => ({
      product_id: id,
      number: 1,
      addons: [],
      staffs: [],
      asked: { price, vip_price },
    }))
    if (!settings!.pays) return addLines(outsider, row, lines)
    const money = asMoney(sum(chosen.map(({ price }) => new Decimal(price))))
    const [guest] = await tx
      .insert(guest_order)
      .values({ store_id: storeId, order_id: row.id, money, lines: [], created_at: now() })
      .returning()
    const paid = lines.map((line, place) => ({ ...line, paid: chosen[place]!.price, guest: guest!.id }))
    await tx.update(guest_order).set({ lines: paid }).where(eq(guest_order.id, guest!.id))
    await payOrder(outsider, { id: guest!.id, money, title: `${name}点单`, payee: await payeeOf(outsider) })
    return { 待支付: money }
  },
})

/** Nobody earns by these units any more with the bill that has settled the order. */
async function dropRewards({ tx }: Shop, order: Id, units: StoredLine[]) {
  const { record_id, source, source_id, refund } = record_source
  const settled = and(eq(record_id, commission.record_id), eq(source, 'room_order'), eq(source_id, order), eq(refund, 0))
  for (const { product_id, staffs } of units)
    for (const { staff_id } of staffs) {
      const earned = and(eq(commission.product_id, product_id), eq(commission.staff_id, staff_id))
      const [reward] = await tx.select({ id: commission.id }).from(commission).innerJoin(record_source, settled).where(earned).limit(1)
      if (reward) await tx.delete(commission).where(eq(commission.id, reward.id))
    }
}

/** Whoever paid for himself gets that back; what he ordered can be paid with the room. */
export const returnGuests = follower({
  name: 'what guests have paid',
  find: ({ tx }, { id }) => settledBy(tx, id, 'guest_order'),
  async run(shop, bill, ids: Id[]) {
    await lockStore(shop.tx, shop.store)
    for (const id of ids) {
      await returnPaid(shop, bill.id, 'room', id)
      const [guest] = await shop.tx.select().from(guest_order).where(eq(guest_order.id, id))
      // Even when the room's order has been settled: after a refund of that it is paid again.
      const [order] = await ordersWhere(shop, eq(room_order.id, guest!.order_id))
      const { row } = order!
      await dropRewards(
        shop,
        row.id,
        row.lines.filter(line => line.guest === id),
      )
      const lines = row.lines.map(({ paid, guest, ...line }) => (guest === id ? line : { ...line, paid, guest }))
      await updateOrder(shop, row, { lines, revision: row.revision + 1 })
    }
  },
})
