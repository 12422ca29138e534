// The only code that changes what the store owes its suppliers.
import { PaymentMethodId, SupplierLedgerKind } from '@velmora/contract/codes'
import { methodNames } from '@velmora/contract/sales/payment'
import type { RepaymentForm, SupplierLedger, SupplierLedgerQuery } from '@velmora/contract/stock/suppliers'
import type { Money } from '@velmora/contract/wire'
import { and, eq, ne, sql } from 'drizzle-orm'
import { pageOf } from '../platform/database/lists'
import { checkRow, makerColumns, only } from '../platform/database/rows'
import { sumOf } from '../platform/database/sums'
import { dateText, readTime, seconds } from '../platform/dates'
import { asMoney, Decimal } from '../platform/money'
import { admin } from '../platform/schema'
import { refuse, type Shop } from '../platform/shop'
import { businessTime, newDocument, onDays } from './documents'
import { supplier, supplier_ledger } from './schema'

type Entry = Omit<typeof supplier_ledger.$inferInsert, 'store_id' | 'admin_id' | 'after_arrears' | 'created_at'>

/** Writes down what happened, and answers what the store owes him now. A supplier who had been deleted is back if that is not nothing. */
export async function bookDebt(shop: Shop, entry: Entry): Promise<Money> {
  const after = sql`${supplier.arrears} + ${entry.change}`
  const [changed] = await shop.tx
    .update(supplier)
    .set({ arrears: after, deleted_at: sql`case when ${after} = 0 then ${supplier.deleted_at} end` })
    .where(and(eq(supplier.id, entry.supplier_id), eq(supplier.store_id, shop.store)))
    .returning({ arrears: supplier.arrears })
  const { arrears } = changed!
  await shop.tx
    .insert(supplier_ledger)
    .values({ ...entry, store_id: shop.store, admin_id: shop.admin.id, after_arrears: arrears, created_at: shop.now() })
  return arrears
}

export async function repaySupplier(shop: Shop, { supplier_id, payment_id, paid_in, remarks, time }: RepaymentForm) {
  await checkRow(shop, supplier, supplier_id)
  const left = await bookDebt(shop, {
    ...(await newDocument(shop, supplier_ledger, 'HK')),
    supplier_id,
    payment_id,
    remarks,
    type: SupplierLedgerKind.repayment,
    pay_money: paid_in,
    change: `-${paid_in}`,
    time: time ?? dateText(shop.now()),
  })
  // Nobody can take a repayment back.
  if (Number(left) < 0) refuse('已超过欠款金额')
  return null
}

export async function supplierLedger(shop: Shop, sent: SupplierLedgerQuery): Promise<SupplierLedger> {
  const ofSupplier = and(eq(supplier_ledger.store_id, shop.store), eq(supplier_ledger.supplier_id, sent.supplier_id))
  const within = onDays(supplier_ledger.time, sent)
  const { change, type } = supplier_ledger
  const [figures] = await shop.tx
    .select({
      since: sumOf(change, onDays(supplier_ledger.time, { start_time: sent.start_time })),
      meet: sumOf(change, and(ne(type, SupplierLedgerKind.repayment), within)),
      repaid: sumOf(change, and(eq(type, SupplierLedgerKind.repayment), within)),
    })
    .from(supplier_ledger)
    .where(ofSupplier)
  const [owed] = await shop.tx
    .select({ arrears: supplier.arrears })
    .from(supplier)
    .where(and(eq(supplier.id, sent.supplier_id), eq(supplier.store_id, shop.store)))
  const { since, meet, repaid } = figures!
  const before = new Decimal(owed?.arrears ?? 0).minus(since)

  const rows = shop.tx
    .select({ entry: supplier_ledger, admin: makerColumns })
    .from(supplier_ledger)
    .leftJoin(admin, eq(admin.id, supplier_ledger.admin_id))
  const { list, ...page } = await pageOf(shop, supplier_ledger, and(ofSupplier, within), sent, { rows })
  return {
    list: {
      ...page,
      list: list.map(({ entry: { purchase_id, pay_money, payment_id, change, created_at, time, ...entry }, admin }) => ({
        ...only(entry, 'id', 'type', 'order_no', 'after_arrears', 'remarks'),
        admin,
        // What is owed is no secret of who may know costs; what was bought for it is.
        pay_money: entry.type === SupplierLedgerKind.repayment || shop.can('seeProductCost') ? pay_money : null,
        payment_id,
        data_id: purchase_id ?? entry.id,
        payment_method: payment_id && { name: methodNames[payment_id] },
        current_arrears: payment_id === PaymentMethodId.arrears ? asMoney(new Decimal(change).abs()) : '0.00',
        created_at: businessTime({ time, created_at }),
        time: seconds(readTime(time)!),
      })),
    },
    before: asMoney(before),
    meet,
    paid_in: asMoney(new Decimal(repaid).neg()),
    arrears: asMoney(before.plus(meet).plus(repaid)),
  }
}
