import { PaymentMethodId } from '@velmora/contract/codes'
import type { Right } from '@velmora/contract/rights'
import type { SupplierCalls, SupplierForm } from '@velmora/contract/stock/suppliers'
import type { Id } from '@velmora/contract/wire'
import { and, eq } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../platform/database/lists'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { code, day, filled, id, maybe, money, page, text } from '../platform/input'
import { notFound, refuse, type Shop } from '../platform/shop'
import { repaySupplier, supplierLedger } from './debts'
import { dateFilter, remarks } from './documents'
import { supplier } from './schema'

/** Whoever books a purchase or repays a debt chooses a supplier, and may enter a new one. */
const right: Right[] = ['supplierManag', 'supplierRecord', 'warehousing', 'returnStock']

const { name, contacts, phone, address, arrears } = supplier
const selectSuppliers = (shop: Shop) =>
  shop.tx.select({ id: supplier.id, name, contacts, phone, address, arrears, remarks: supplier.remarks }).from(supplier)

async function supplierInfo(shop: Shop, sent: { id: Id }) {
  const [info] = await selectSuppliers(shop).where(and(ownRows(shop, supplier), eq(supplier.id, sent.id)))
  return { info: info ?? refuse(notFound) }
}

/** What he is owed is typed once: from then on purchases and repayments change it. */
async function saveSupplier(shop: Shop, { id, arrears, ...fields }: SupplierForm) {
  await saveRow(shop, supplier, id, id ? fields : { ...fields, arrears, opening: arrears })
  return null
}

async function deleteSupplier(shop: Shop, sent: { id: Id }) {
  await deleteRow(shop, supplier, sent.id)
  const [gone] = await shop.tx.select({ arrears }).from(supplier).where(eq(supplier.id, sent.id))
  return Number(gone!.arrears) ? refuse('与该供应商还有欠款未结清，不能删除') : null
}

const method = code(PaymentMethodId, '请选择付款方式').refine(id => id !== PaymentMethodId.arrears, '不能用欠款还款')

export default calls<SupplierCalls>({
  '/supplier': {
    right,
    input: z.object(page),
    run: (shop, sent) => pageOf(shop, supplier, ownRows(shop, supplier), sent, { rows: selectSuppliers(shop) }),
  },
  '/supplier/info': { right, input: z.object({ id }), run: supplierInfo },
  '/supplier/post': {
    writes: true,
    right,
    done: '保存成功',
    input: z.object({
      id: maybe(id),
      name: text(50, 1, '请输入供应商名称'),
      contacts: text(50, 1, '请输入联系人'),
      phone: text(30),
      address: text(200),
      arrears: money,
      remarks,
    }),
    run: saveSupplier,
  },
  '/supplier/del': { writes: true, right, done: '删除成功', input: z.object({ id }), run: deleteSupplier },
  '/supplier/reconciliation': {
    right: 'supplierRecord',
    input: z.object({ ...page, ...dateFilter, supplier_id: id }),
    run: supplierLedger,
  },
  '/supplier/reconciliation/post': {
    writes: true,
    right: 'supplierRecord',
    done: '还款成功',
    input: z.object({
      supplier_id: id,
      payment_id: method,
      paid_in: filled(money, '请输入还款金额').refine(amount => Number(amount) > 0, '请输入还款金额'),
      remarks,
      time: day,
    }),
    run: repaySupplier,
  },
})
