import type { MerchantApplicationForm } from '@velmora/contract/finance/merchant-account'
import type { WithdrawalType } from '@velmora/contract/finance/withdrawals'
import { date, index, integer, jsonb, pgTable, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { count, createdAt, flag, id, money, neverNegative, ref, storeId, time } from '../platform/database/columns'
import { admin } from '../platform/schema'
import { staff } from '../staff/schema'

/** What a store spends money on. */
export const expend_project = pgTable(
  'expend_project',
  { id: id(), store_id: storeId(), name: text().notNull(), created_at: createdAt(), deleted_at: time() },
  t => [index().on(t.store_id)],
)

export const expend = pgTable(
  'expend',
  {
    id: id(),
    store_id: storeId(),
    project_id: ref().references(() => expend_project.id),
    /** How it was paid. */
    pay_id: ref(),
    staff_id: ref().references(() => staff.id),
    /** Who wrote it down, whoever is said to have handled it. */
    admin_id: ref().references(() => admin.id),
    money: money(),
    /** The day on which it counts, whenever it was written down. */
    time_date: date().notNull(),
    is_cost: flag(1),
    remark: text().notNull().default(''),
    images: text().notNull().default(''),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id, t.time_date, t.id), neverNegative(t.money)],
)

/** What customers paid online. The store's online balance is the sum of these, less what it has withdrawn. */
export const online_ledger = pgTable(
  'online_ledger',
  {
    id: id(),
    store_id: storeId(),
    /** What was paid for: the area that took the money knows it by this name and id. */
    source: text().notNull(),
    source_id: ref().notNull(),
    /** 1 the deposit of a booking. */
    type: count(),
    /** Of the order in the online mall that it paid. */
    order_type: integer(),
    order_status: integer(),
    /** 0 waits for the goods to reach the customer, 1 can be withdrawn, 2 voided, 3 went to the store's own account. */
    status: integer().notNull(),
    value: money(),
    /** What the payment provider kept of it. */
    commission: money(),
    created_at: createdAt(),
  },
  t => [
    uniqueIndex().on(t.source, t.source_id),
    index().on(t.store_id, t.id),
    index('online_ledger_balance').on(t.store_id, t.status, t.value, t.commission),
    neverNegative(t.value, t.commission),
  ],
)

/** Where a store's money is paid out to. */
export const payout_account = pgTable('payout_account', {
  store_id: ref().primaryKey(),
  /** Of the bank card: its holder, the bank, its branch and the number. */
  bank_name: text().notNull().default(''),
  bank_code: text().notNull().default(''),
  bank: text().notNull().default(''),
  bank_number: text().notNull().default(''),
  /** Who named that card. */
  admin_id: ref().references(() => admin.id),
  wx_openid: text().notNull().default(''),
  wx_avatar: text().notNull().default(''),
  wx_nickname: text().notNull().default(''),
})

export const withdrawal = pgTable(
  'withdrawal',
  {
    id: id(),
    store_id: storeId(),
    admin_id: ref().notNull(),
    /** Of the reward for bringing other merchants, in place of the online balance. */
    invite: flag(),
    type: integer().$type<WithdrawalType>().notNull(),
    money: money(),
    /** 0 waits for review, 1 paid out, 2 refused. */
    status: count(),
    /** Why it was refused. */
    reason: text().notNull().default(''),
    /** Where it goes, as it was bound then. */
    bank_name: text().notNull().default(''),
    bank_code: text().notNull().default(''),
    bank: text().notNull().default(''),
    bank_number: text().notNull().default(''),
    wx_openid: text().notNull().default(''),
    created_at: createdAt(),
    decided_at: time(),
  },
  t => [index().on(t.store_id, t.invite, t.id), neverNegative(t.money)],
)

/** Credit for mobile phones that a store buys. */
export const phone_credit = pgTable(
  'phone_credit',
  {
    id: id(),
    store_id: storeId(),
    admin_id: ref().notNull(),
    mobile: text().notNull(),
    money: money(),
    pay_price: money(),
    status: text().$type<'unpaid' | 'wait' | 'recing' | 'success' | 'returned'>().notNull().default('unpaid'),
    created_at: createdAt(),
  },
  t => [index().on(t.store_id, t.id), neverNegative(t.money, t.pay_price)],
)

/** A store's own account with the payment provider, from the application on. */
export const merchant_account = pgTable('merchant_account', {
  store_id: ref().primaryKey(),
  /** As it was sent last. */
  pre_content: jsonb().$type<MerchantApplicationForm>().notNull(),
  /** 3 in review, 5 waits for the signature, X and 1 refused, 0 open. */
  audit_status: text().$type<'0' | '1' | '3' | '5' | 'X'>().notNull(),
  audit_msg: text().notNull().default(''),
  /** Where the contract is signed. */
  contract_url: text().notNull().default(''),
  submitted_at: time().notNull(),
})

/** Pictures of papers that an application needs. Their files are shown to the store alone. */
export const certificate = pgTable(
  'certificate',
  {
    id: id(),
    store_id: storeId(),
    pic_mode: text().notNull(),
    /** The file's name. */
    name: text().notNull(),
    /** Signs its addresses. */
    secret: text().notNull(),
    /** An application stands on it. */
    submitted: flag(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id, t.id)],
)
