// Counting the stock: the books take over what is there.
import { CarOrderStatus } from '@velmora/contract/cars/orders'
import { fullName } from '@velmora/contract/items/products'
import type { StockCountCalls, StocktakeForm, StocktakePreview, StocktakeRecord } from '@velmora/contract/stock/counts'
import type { Id, PageQuery } from '@velmora/contract/wire'
import { and, eq, gt, inArray, isNull, ne, notInArray } from 'drizzle-orm'
import { z } from 'zod'
import { car_order } from '../cars/schema'
import { product } from '../items/schema'
import { pageOf } from '../platform/database/lists'
import { makerColumns, only } from '../platform/database/rows'
import { readTime, timeText } from '../platform/dates'
import { calls, type Read } from '../platform/http/calls'
import { flag, id, maybe, moment, page, signedMoney, text } from '../platform/input'
import { asMoney, Decimal, sum } from '../platform/money'
import { admin } from '../platform/schema'
import { notFound, refuse, type Shop } from '../platform/shop'
import { room_order } from '../rooms/schema'
import { dateFilter, documentLines, newDocument, onDays, remarks } from './documents'
import { goodsOf, shownItem, soldGoods } from './goods'
import { moveStock } from './ledger'
import { inventory, inventory_product, stock, stock_movement } from './schema'

/** What stands on open orders leaves the stock with their bills: it may be mounted or drunk by then. */
async function unpaidPieces({ tx, store }: Shop) {
  const cars = await tx
    .select({ units: car_order.units })
    .from(car_order)
    .where(and(eq(car_order.store_id, store), ne(car_order.status, CarOrderStatus.done), isNull(car_order.deleted_at)))
  const rooms = await tx
    .select({ lines: room_order.lines, technicians: room_order.technicians })
    .from(room_order)
    .where(and(eq(room_order.store_id, store), isNull(room_order.ended_at)))
  return [
    ...cars.flatMap(({ units }) => units.map(({ product_id }) => ({ product_id, number: 1 }))),
    ...rooms
      .flatMap(({ lines, technicians }) => [...lines, ...technicians.flatMap(({ products }) => products)])
      .filter(line => !line.guest),
  ]
}

/** What a count would change now. */
async function compare(shop: Shop, products: Read<StocktakeForm>['products']): Promise<StocktakePreview> {
  const ids = products.map(line => line.product_id)
  const goods = await goodsOf(shop, ids)
  const stockRows = await shop.tx
    .select()
    .from(stock)
    .where(and(eq(stock.store_id, shop.store), inArray(stock.product_id, ids)))
    .orderBy(stock.product_id)
    // Nothing is sold until the difference is booked.
    .for('no key update')
  const left = new Map(stockRows.map(row => [row.product_id, row.stock]))
  const times = products.map(line => readTime(line.counted_at) ?? shop.now())
  const moves = await shop.tx
    .select()
    .from(stock_movement)
    .where(
      and(
        eq(stock_movement.store_id, shop.store),
        inArray(stock_movement.product_id, ids),
        // Corrections of the books move nothing on the shelf.
        notInArray(stock_movement.source, ['inventory', 'product']),
        gt(stock_movement.created_at, new Date(Math.min(...times.map(Number)))),
      ),
    )
  const unpaid = await unpaidPieces(shop)
  const insert = products.map(({ product_id, number }, i) => {
    const item = goods.get(product_id)!
    // The shop stays open: what was sold since then was still there to be counted, what was delivered was not.
    const later = moves.filter(row => row.product_id === product_id && row.created_at > times[i]!)
    const number_before = new Decimal(left.get(product_id) ?? 0).minus(sum(later.map(row => row.num))).toNumber()
    const number_diff = new Decimal(number).minus(number_before)
    return {
      product_id,
      number_before,
      number: Number(number),
      number_diff: number_diff.toNumber(),
      name: fullName(item),
      image: item.images[0] ?? '',
      total_diff: asMoney(number_diff.times(item.price)),
      unpaid: sum(unpaid.filter(line => line.product_id === product_id).map(line => line.number)).toNumber(),
    }
  })
  const [gained, lost] = [insert.filter(line => line.number_diff > 0), insert.filter(line => line.number_diff < 0)]
  const pieces = (lines: typeof insert) =>
    sum(lines.map(line => line.number_diff))
      .abs()
      .toNumber()
  const worth = (lines: typeof insert) => asMoney(sum(lines.map(line => line.total_diff)).abs())
  return {
    insert,
    update: {
      profit_product_number: insert.length,
      not_profit_product_number: (await shop.tx.$count(product, await soldGoods(shop))) - insert.length,
      profit_number: pieces(gained),
      total_profit: worth(gained),
      loss_number: pieces(lost),
      total_loss: worth(lost),
      product_number: sum(insert.map(line => line.number)).toNumber(),
    },
  }
}

async function countStock(shop: Shop, { preview, remarks, products }: Read<StocktakeForm>) {
  if (!products.length) refuse('请选择盘点商品')
  if (new Set(products.map(line => line.product_id)).size < products.length) refuse('同一商品不能重复盘点')
  const found = await compare(shop, products)
  if (preview) return found
  const moved = found.insert.some(({ number_before }, i) => number_before !== (products[i]!.number_before ?? number_before))
  if (moved) refuse('盘点期间库存有变动，请核对后重新完成盘点', { reason: 'changed', data: found })

  const { product_number, ...figures } = found.update
  const document = await newDocument(shop, inventory, 'PD')
  await shop.tx.insert(inventory).values({
    ...document,
    ...figures,
    profit_number: String(figures.profit_number),
    loss_number: String(figures.loss_number),
    remarks,
    store_id: shop.store,
    admin_id: shop.admin.id!,
    created_at: shop.now(),
  })
  await shop.tx.insert(inventory_product).values(
    found.insert.map(({ product_id, number_before, number, total_diff }) => ({
      inventory_id: document.id,
      product_id,
      total_diff,
      number_before: String(number_before),
      number: String(number),
    })),
  )
  await moveStock(
    shop,
    found.insert
      .filter(line => line.number_diff)
      .map(({ product_id, number_diff }) => ({
        product_id,
        num: String(number_diff),
        source: 'inventory',
        source_id: document.id,
        type_name: number_diff > 0 ? '盘盈' : '盘亏',
      })),
    // More may have left since than was counted.
    { sale: true },
  )
  return found
}

async function listCounts(shop: Shop, sent: PageQuery & Parameters<typeof onDays>[1]) {
  const { list, ...paging } = await pageOf(
    shop,
    inventory,
    and(eq(inventory.store_id, shop.store), onDays(inventory.created_at, sent)),
    sent,
  )
  return {
    ...paging,
    list: list.map(({ id, order_no, created_at, profit_number, loss_number, total_profit, total_loss }) => ({
      id,
      order_no,
      created_at: timeText(created_at),
      profit_loss: new Decimal(profit_number).minus(loss_number).toNumber(),
      total_profit_loss: asMoney(new Decimal(total_profit).minus(total_loss)),
    })),
  }
}

async function countInfo(shop: Shop, sent: { id: Id }): Promise<{ info: StocktakeRecord }> {
  const [found] = await shop.tx
    .select({ document: inventory, admin: makerColumns })
    .from(inventory)
    .innerJoin(admin, eq(admin.id, inventory.admin_id))
    .where(and(eq(inventory.id, sent.id), eq(inventory.store_id, shop.store)))
  if (!found) refuse(notFound)
  const { document } = found
  const lines = await shop.tx
    .select({ line: inventory_product, product: { name: shownItem.name, image: shownItem.image } })
    .from(inventory_product)
    .innerJoin(product, eq(product.id, inventory_product.product_id))
    .where(eq(inventory_product.inventory_id, sent.id))
    .orderBy(inventory_product.id)
  return {
    info: {
      ...only(document, 'id', 'order_no', 'remarks', 'profit_product_number', 'not_profit_product_number', 'total_profit', 'total_loss'),
      created_at: timeText(document.created_at),
      admin: found.admin,
      profit_number: Number(document.profit_number),
      loss_number: Number(document.loss_number),
      products: lines.map(({ line: { number_before, number, total_diff }, product }) => ({
        product,
        number_before: Number(number_before),
        number: Number(number),
        number_diff: new Decimal(number).minus(number_before).toNumber(),
        total_diff,
      })),
    },
  }
}

const right = 'calcStock'

export default calls<StockCountCalls>({
  '/inventory': { right, input: z.object({ ...page, ...dateFilter, order_no: text(50) }), run: listCounts },
  '/inventory/info': { right, input: z.object({ id }), run: countInfo },
  '/inventory/post': {
    writes: true,
    right,
    input: z.object({
      preview: flag,
      remarks,
      products: documentLines({ counted_at: moment, number_before: maybe(signedMoney.transform(Number)) }),
    }),
    run: countStock,
  },
})
