// Purchases, and goods that go back to their supplier.
import { PaymentMethodId, PurchaseDocStatus, PurchaseDocType, SupplierLedgerKind } from '@velmora/contract/codes'
import type { Right } from '@velmora/contract/rights'
import { methodNames } from '@velmora/contract/sales/payment'
import type { PurchaseCalls, PurchaseDocument, PurchaseForm, PurchaseQuery } from '@velmora/contract/stock/purchases'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq, sql } from 'drizzle-orm'
import { z } from 'zod'
import { product } from '../items/schema'
import { pageOf } from '../platform/database/lists'
import { checkRow, makerColumns, ownRows } from '../platform/database/rows'
import { dateText, readTime, seconds } from '../platform/dates'
import { calls, type Read } from '../platform/http/calls'
import { code, day, id, maybe, money, optionalId, orNull, page, text } from '../platform/input'
import { asMoney, cents, Decimal, sum } from '../platform/money'
import { admin } from '../platform/schema'
import { needRight, notFound, refuse, type Shop } from '../platform/shop'
import { bookDebt } from './debts'
import { dateFilter, documentLines, newDocument, onDays, remarks } from './documents'
import { goodsOf, shownItem } from './goods'
import { moveStock } from './ledger'
import { purchase, purchase_product, supplier } from './schema'

const { booked, voided } = PurchaseDocStatus

/** What the two kinds differ in. */
const kinds = {
  [PurchaseDocType.purchase]: {
    right: 'warehousing',
    letters: 'CG',
    empty: '请选择入库商品',
    sign: 1,
    entry: SupplierLedgerKind.purchase,
    movement: '采购入库',
    undone: { entry: SupplierLedgerKind.voidedPurchase, movement: '采购作废' },
  },
  [PurchaseDocType.return]: {
    right: 'returnStock',
    letters: 'TH',
    empty: '请选择退货商品',
    sign: -1,
    entry: SupplierLedgerKind.return,
    movement: '采购退货',
    undone: { entry: SupplierLedgerKind.voidedReturn, movement: '退货作废' },
  },
} as const

/** The ledger of a supplier leads to his documents too. */
const right: Right[] = ['warehousing', 'returnStock', 'supplierRecord']

async function listPurchases(shop: Shop, sent: PurchaseQuery) {
  needRight(shop, kinds[sent.type].right)
  const { id, order_no, time, actual } = purchase
  const condition = and(
    ownRows(shop, purchase),
    eq(purchase.type, sent.type),
    eq(purchase.status, sent.status),
    sent.supplier_id ? eq(purchase.supplier_id, sent.supplier_id) : undefined,
    sent.order_no ? sql`strpos(${order_no}, ${sent.order_no.toUpperCase()}) > 0` : undefined,
    onDays(time, sent),
  )
  const rows = shop.tx
    .select({
      id,
      order_no,
      created_at: time,
      supplier: { name: supplier.name },
      actual: shop.can('seeProductCost') ? actual : sql<null>`null`,
    })
    .from(purchase)
    .innerJoin(supplier, eq(supplier.id, purchase.supplier_id))
  return pageOf(shop, purchase, condition, sent, { rows, order: [desc(time), desc(id)] })
}

/** One that was deleted can still be read from the supplier's ledger. */
async function purchaseInfo(shop: Shop, sent: { id: Id }): Promise<{ info: PurchaseDocument }> {
  const [found] = await shop.tx
    .select({ document: purchase, supplier: { name: supplier.name }, admin: makerColumns })
    .from(purchase)
    .innerJoin(supplier, eq(supplier.id, purchase.supplier_id))
    .innerJoin(admin, eq(admin.id, purchase.admin_id))
    .where(and(eq(purchase.id, sent.id), eq(purchase.store_id, shop.store)))
  if (!found) refuse(notFound)
  const { document, ...people } = found
  const { id, order_no, type, status, time, payment_id, discount, other_fees, current_arrears, remarks } = document
  const lines = await shop.tx
    .select({ number: purchase_product.number, price: purchase_product.price, product: { name: shownItem.name, image: shownItem.image } })
    .from(purchase_product)
    .innerJoin(product, eq(product.id, purchase_product.product_id))
    .where(eq(purchase_product.purchase_id, id))
    .orderBy(purchase_product.id)
  const seesCosts = shop.can('seeProductCost')
  return {
    info: {
      ...people,
      id,
      order_no,
      type,
      status,
      payment_id,
      discount,
      other_fees,
      current_arrears,
      remarks,
      deleted: document.deleted_at ? 1 : 0,
      time: seconds(readTime(time)!),
      payment: { name: methodNames[payment_id] },
      product_number: sum(lines.map(line => line.number)).toNumber(),
      products: lines.map(({ product, number, price }) => ({
        product,
        number: Number(number),
        price: seesCosts ? price : null,
        total: seesCosts ? asMoney(new Decimal(price).times(number)) : null,
      })),
    },
  }
}

/** What each line costs: whoever may not know costs buys at those of the catalogue. */
async function priced(shop: Shop, products: Read<PurchaseForm>['products']) {
  const goods = await goodsOf(
    shop,
    products.map(line => line.product_id),
  )
  return products.map(({ product_id, number, cost }) => ({
    product_id,
    number: String(number),
    price: shop.can('seeProductCost') ? (cost ?? refuse('请输入商品单价')) : goods.get(product_id)!.cost,
  }))
}

export async function savePurchase(shop: Shop, sent: Read<PurchaseForm>) {
  const { type, supplier_id, payment_id, discount = '0', other_fees = '0', current_arrears, remarks } = sent
  const kind = kinds[type]
  needRight(shop, kind.right)
  await checkRow(shop, supplier, supplier_id)
  const products = sent.products.filter(({ number }) => Number(number))
  if (!products.length) refuse(kind.empty)
  const lines = await priced(shop, products)

  const actual = sum(lines.map(({ price, number }) => cents(new Decimal(price).times(number))))
    .minus(discount)
    .plus(other_fees)
  if (actual.lt(0)) refuse('优惠金额不能大于商品总价')
  const all = shop.can('seeProductCost') ? undefined : asMoney(actual)
  const owed = payment_id === PaymentMethodId.arrears ? (current_arrears ?? all ?? refuse('请输入欠款金额')) : '0.00'
  if (actual.lt(owed)) refuse('欠款金额不能大于合计金额')

  const time = sent.time ?? dateText(shop.now())
  const documentColumns = { ...(await newDocument(shop, purchase, kind.letters)), supplier_id, payment_id, time, remarks }
  await shop.tx.insert(purchase).values({
    ...documentColumns,
    type,
    discount,
    other_fees,
    actual: asMoney(actual),
    current_arrears: owed,
    store_id: shop.store,
    admin_id: shop.admin.id!,
    created_at: shop.now(),
  })
  await shop.tx.insert(purchase_product).values(lines.map(line => ({ ...line, purchase_id: documentColumns.id })))
  await moveLines(shop, documentColumns.id, lines, kind.sign, kind.movement)
  if (type === PurchaseDocType.purchase) for (const hear of shop.hooks.afterPurchase) await hear(shop, lines)
  const { id, ...entry } = documentColumns
  await bookDebt(shop, { ...entry, purchase_id: id, type: kind.entry, pay_money: asMoney(actual), change: signed(owed, kind.sign) })
  return null
}

const signed = (amount: string, sign: 1 | -1) => asMoney(new Decimal(amount).times(sign))

const moveLines = (shop: Shop, source_id: Id, lines: { product_id: Id; number: string }[], sign: 1 | -1, type_name: string, sale = false) =>
  moveStock(
    shop,
    lines.map(({ product_id, number }) => ({ product_id, num: signed(number, sign), type_name, source: 'purchase', source_id })),
    { sale },
  )

/** Takes stock and debt back to what they were, also where some of the goods have been sold since. */
async function voidPurchase(shop: Shop, sent: { id: Id }) {
  const thisPurchase = and(eq(purchase.id, sent.id), ownRows(shop, purchase))
  const [document] = await shop.tx
    .update(purchase)
    .set({ status: voided })
    .where(and(thisPurchase, eq(purchase.status, booked)))
    .returning()
  if (!document) refuse((await shop.tx.$count(purchase, thisPurchase)) ? '该单据已作废' : notFound)
  const { id, type, supplier_id, order_no, actual, current_arrears } = document
  const { right, sign, undone } = kinds[type]
  needRight(shop, right)
  const back = sign === 1 ? -1 : 1
  const lines = await shop.tx.select().from(purchase_product).where(eq(purchase_product.purchase_id, id))
  await moveLines(shop, id, lines, back, undone.movement, true)
  await bookDebt(shop, {
    supplier_id,
    order_no,
    purchase_id: id,
    type: undone.entry,
    pay_money: actual,
    time: dateText(shop.now()),
    change: signed(current_arrears, back),
  })
  return null
}

async function deletePurchase(shop: Shop, sent: { id: Id }) {
  const thisPurchase = and(eq(purchase.id, sent.id), ownRows(shop, purchase))
  const [gone] = await shop.tx
    .update(purchase)
    .set({ deleted_at: shop.now() })
    .where(and(thisPurchase, eq(purchase.status, voided)))
    .returning({ type: purchase.type })
  if (!gone) refuse((await shop.tx.$count(purchase, thisPurchase)) ? '请先作废该单据' : notFound)
  needRight(shop, kinds[gone.type].right)
  return null
}

const type = code(PurchaseDocType)

export default calls<PurchaseCalls>({
  '/purchase': {
    right,
    input: z.object({ ...page, ...dateFilter, type, status: code(PurchaseDocStatus), supplier_id: optionalId, order_no: text(50) }),
    run: listPurchases,
  },
  '/purchase/info': { right, input: z.object({ id }), run: purchaseInfo },
  '/purchase/post': {
    writes: true,
    right,
    done: '保存成功',
    input: z.object({
      type,
      supplier_id: id,
      payment_id: code(PaymentMethodId, '请选择支付方式'),
      discount: money,
      other_fees: money,
      current_arrears: maybe(money),
      time: day,
      remarks,
      products: documentLines({ cost: orNull(money) }),
    }),
    run: savePurchase,
  },
  '/purchase/tovoid': { writes: true, right, done: '作废成功', input: z.object({ id }), run: voidPurchase },
  '/purchase/del': { writes: true, right, done: '删除成功', input: z.object({ id }), run: deletePurchase },
})
