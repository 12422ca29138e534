import { ConsumptionRecordType, ProductKind } from '@velmora/contract/codes'
import type { ExchangeCalls } from '@velmora/contract/sales/exchange'
import type { Id } from '@velmora/contract/wire'
import { and, gt, inArray } from 'drizzle-orm'
import { z } from 'zod'
import { countCard } from '../../built-in'
import { product } from '../../items/schema'
import { serveMember, sharedCard } from '../../members/ledger'
import { checkPoints } from '../../members/points'
import { idsOf, ownRows } from '../../platform/database/rows'
import { calls } from '../../platform/http/calls'
import { id } from '../../platform/input'
import { sum } from '../../platform/money'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { moveStock } from '../../stock/ledger'
import { record_product } from '../schema'
import { moveForBill, writeRecord } from '../settle/write-record'
import type { Counted } from '../types'
import { sentCounts } from './input'

/** Hands out items for points: goods at once, services as counts on the member's card. */
export async function exchange(shop: Shop, { users_id, products }: { users_id: Id; products: Counted[] }): Promise<{ id: Id }> {
  const member = await serveMember(shop, users_id)
  const wanted = products.filter(({ number }) => number > 0)
  if (!wanted.length) refuse('请先添加商品')
  const found = await shop.tx
    .select()
    .from(product)
    .where(and(inArray(product.id, idsOf(wanted)), gt(product.integral, 0), ownRows(shop, product, 'product')))
  const items = wanted.map(({ id, number }) => ({ ...(found.find(item => item.id === id) ?? refuse(notFound)), number }))

  const points = sum(items.map(({ integral, number }) => integral * number))
  await checkPoints(shop, member, points)

  const bill = { users_id, pay: [], use_balance: false, created_at: shop.now(), sources: [], info: {} }
  const record = await writeRecord(shop, bill, '0.00', { type: ConsumptionRecordType.exchange, type_name: '积分兑换' })
  const { id: record_id, store_id, created_at, type_name } = record
  await shop.tx.insert(record_product).values(
    items.map(({ id, type, name, attr_name, number, price, cost }) => ({
      record_id,
      store_id,
      created_at,
      product_id: id,
      name,
      attr_name,
      // A service is a cost when it is served.
      cost: type === ProductKind.goods ? cost : '0',
      use_number: String(number),
      old_product_price: price,
    })),
  )
  const move = moveForBill(shop, record)
  await move({ field: 'integral', value: points.neg() })
  for (const { id, type, number } of items) {
    if (type === ProductKind.service)
      await move({ field: 'number', card: await sharedCard(shop, users_id, countCard), item: id, value: number })
  }
  const goods = items.filter(({ type }) => type === ProductKind.goods)
  await moveStock(
    shop,
    goods.map(({ id, number }) => ({ product_id: id, num: `-${number}`, type_name, source: 'record', source_id: record_id })),
    { sale: true },
  )
  return { id: record_id }
}

export default calls<ExchangeCalls>({
  '/users/exchange': { writes: true, right: 'exchangePoints', input: z.object({ users_id: id, products: sentCounts }), run: exchange },
})
