import type { PaymentMethodId, PurchaseDocStatus, PurchaseDocType, SupplierLedgerKind, TransferStatus } from '@velmora/contract/codes'
import { date, index, integer, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { product } from '../items/schema'
import { count, createdAt, id, money, neverNegative, quantity, ref, storeId, time } from '../platform/database/columns'
import { admin } from '../platform/schema'

/** What a store has of its goods. */
export const stock = pgTable(
  'stock',
  {
    store_id: storeId(),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    stock: quantity(),
    /** Since when there is too little of it. */
    warned_at: time(),
  },
  t => [primaryKey({ columns: [t.store_id, t.product_id] })],
)

/** Every change of the stock; rows are only ever added. */
export const stock_movement = pgTable(
  'stock_movement',
  {
    id: id(),
    store_id: storeId(),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    admin_id: ref().references(() => admin.id),
    num: quantity(),
    after: quantity(),
    type_name: text().notNull(),
    /** The kind of document, and its id. */
    source: text().notNull(),
    source_id: ref().notNull(),
    created_at: createdAt(),
  },
  t => [index().on(t.store_id, t.product_id, t.id), index().on(t.source, t.source_id)],
)

export const supplier = pgTable(
  'supplier',
  {
    id: id(),
    store_id: storeId(),
    name: text().notNull(),
    contacts: text().notNull(),
    phone: text().notNull().default(''),
    address: text().notNull().default(''),
    remarks: text().notNull().default(''),
    /** What the store owed him when he was entered, and owes him now; below 0 he owes the store. */
    opening: money(),
    arrears: money(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id)],
)

/** What was bought from suppliers, returned, voided and repaid; rows are only ever added. */
export const supplier_ledger = pgTable(
  'supplier_ledger',
  {
    id: id(),
    store_id: storeId(),
    supplier_id: ref()
      .notNull()
      .references(() => supplier.id),
    admin_id: ref().references(() => admin.id),
    type: integer().$type<SupplierLedgerKind>().notNull(),
    /** The purchase behind it. */
    purchase_id: ref().references(() => purchase.id),
    order_no: text().notNull(),
    pay_money: money(),
    payment_id: integer().$type<PaymentMethodId>(),
    /** How it changed the debt, and what that was then. */
    change: money(),
    after_arrears: money(),
    /** The day of the business, whenever it was written down. */
    time: date().notNull(),
    remarks: text().notNull().default(''),
    created_at: createdAt(),
  },
  t => [index().on(t.supplier_id, t.id), index().on(t.store_id), neverNegative(t.pay_money)],
)

/** Bought from a supplier, or returned to him. */
export const purchase = pgTable(
  'purchase',
  {
    id: id(),
    store_id: storeId(),
    supplier_id: ref()
      .notNull()
      .references(() => supplier.id),
    admin_id: ref()
      .notNull()
      .references(() => admin.id),
    type: integer().$type<PurchaseDocType>().notNull(),
    status: count().$type<PurchaseDocStatus>(),
    order_no: text().notNull(),
    payment_id: integer().$type<PaymentMethodId>().notNull(),
    discount: money(),
    other_fees: money(),
    /** What all of it costs. */
    actual: money(),
    /** How much of that is on credit. */
    current_arrears: money(),
    time: date().notNull(),
    remarks: text().notNull().default(''),
    created_at: createdAt(),
    /** Only what was voided can be removed from the lists. */
    deleted_at: time(),
  },
  t => [index().on(t.store_id, t.type, t.status, t.time, t.id), neverNegative(t.discount, t.other_fees, t.actual, t.current_arrears)],
)

export const purchase_product = pgTable(
  'purchase_product',
  {
    id: id(),
    purchase_id: ref()
      .notNull()
      .references(() => purchase.id),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    number: quantity(),
    /** Of one. */
    price: money(),
  },
  t => [index().on(t.purchase_id), index().on(t.product_id), neverNegative(t.number, t.price)],
)

/** Goods that the store sends to another one of its chain. */
export const allocation = pgTable(
  'allocation',
  {
    id: id(),
    store_id: storeId(),
    to_store: ref().notNull(),
    admin_id: ref()
      .notNull()
      .references(() => admin.id),
    to_admin_id: ref().references(() => admin.id),
    status: count().$type<TransferStatus>(),
    order_no: text().notNull(),
    time: date().notNull(),
    remarks: text().notNull().default(''),
    to_remarks: text().notNull().default(''),
    created_at: createdAt(),
    /** Only what was voided can be removed from the lists. */
    deleted_at: time(),
  },
  t => [index().on(t.store_id, t.status, t.id), index().on(t.to_store, t.status, t.id)],
)

export const allocation_product = pgTable(
  'allocation_product',
  {
    id: id(),
    allocation_id: ref()
      .notNull()
      .references(() => allocation.id),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    /** What it is in the receiving store, from when that took it in. */
    to_product_id: ref().references(() => product.id),
    number: quantity(),
    /** Of one, when it was sent. */
    cost: money(),
  },
  t => [index().on(t.allocation_id), index().on(t.product_id), index().on(t.to_product_id), neverNegative(t.number)],
)

/** One count of the stock, and what it found. */
export const inventory = pgTable(
  'inventory',
  {
    id: id(),
    store_id: storeId(),
    admin_id: ref()
      .notNull()
      .references(() => admin.id),
    order_no: text().notNull(),
    remarks: text().notNull().default(''),
    /** How many goods were counted, and how many were not. */
    profit_product_number: count(),
    not_profit_product_number: count(),
    profit_number: quantity(),
    total_profit: money(),
    loss_number: quantity(),
    total_loss: money(),
    created_at: createdAt(),
  },
  t => [index().on(t.store_id, t.id), neverNegative(t.profit_number, t.total_profit, t.loss_number, t.total_loss)],
)

export const inventory_product = pgTable(
  'inventory_product',
  {
    id: id(),
    inventory_id: ref()
      .notNull()
      .references(() => inventory.id),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    number_before: quantity(),
    number: quantity(),
    /** What the difference would sell for. */
    total_diff: money(),
  },
  t => [index().on(t.inventory_id), index().on(t.product_id), neverNegative(t.number)],
)
