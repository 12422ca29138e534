import type { WaitingReturn } from '@velmora/contract/finance/online-balance'
import { sql } from 'drizzle-orm'
import { check, index, integer, jsonb, pgTable, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { count, createdAt, flag, id, money, ref, storeId, time } from '../database/columns'
import type { ChargeStatus, Payee, Provider, SmsTerms, Verdict } from './index'
import type { PaymentState } from './payments'
import type { PrinterState } from './printer'

/** Money from outside. What becomes of it stands in `payments.ts`. */
export const payment = pgTable(
  'payment',
  {
    id: id(),
    /** Whose goods are paid for, whoever gets the money. */
    store_id: storeId(),
    /** Who asked for it; 0: a customer by himself. */
    admin_id: ref().notNull(),
    payee: ref().$type<Payee>().notNull().default(0),
    /** Of the post that asked for it, so that one whose reply was lost charges nobody twice. */
    key: text(),
    /** What is paid for: the area knows it by this kind and id. A charge has none: the bill that uses it names it. */
    kind: text().notNull(),
    source_id: ref(),
    money: money(),
    state: text().$type<PaymentState>().notNull().default('waiting'),
    /** Until when it may stay as it is: then the money goes back. */
    until: time(),
    created_at: createdAt(),
    provider: text().$type<Provider>(),
    /** By which the provider knows it; none until he hears of it. An older database that was put back may give our id once more. */
    number: text().unique(),
    /** Until then it may still reach him. */
    expires_at: time(),
    /** 1: it was, before it was to go back. An account that has taken another's place does not know that. */
    paid: flag(),
    /** How often its return has been begun: what the provider has closed takes a new number. */
    refunds: count(),
    /** Why its return does not get through. */
    stuck: text().$type<WaitingReturn['reason']>(),
  },
  t => [
    index().on(t.kind, t.source_id),
    uniqueIndex().on(t.admin_id, t.kind, t.key),
    index('open_payments')
      .on(t.state)
      .where(sql`state not in ('used', 'returned')`),
    index('stuck_returns')
      .on(t.store_id)
      .where(sql`stuck is not null`),
    check('payment_money', sql`${t.money} > 0 or ${t.kind} <> 'charge'`),
  ],
)

/** What stores ask of others. */
export const review = pgTable(
  'review',
  {
    id: id(),
    store_id: storeId(),
    /** What it is about: the area knows it by this kind and id. */
    kind: text().notNull(),
    source_id: ref().notNull(),
    text: text().notNull(),
    /** Of a text for SMS. */
    sms: jsonb().$type<SmsTerms>(),
    /** "new" until it has been handed over. */
    status: text().$type<'new' | Verdict['status']>().notNull().default('new'),
    created_at: createdAt(),
    /** Since when it is decided. */
    done_at: time(),
  },
  t => [
    index()
      .on(t.id)
      .where(sql`done_at is null`),
  ],
)

export const sandbox_message = pgTable('sandbox_message', {
  id: id(),
  kind: text().notNull(),
  to: text().notNull(),
  reference: text().unique(),
  text: text().notNull(),
  code: text().notNull(),
  extras: jsonb(),
  attachment: jsonb().$type<{ name: string; content: string }>(),
  created_at: createdAt(),
})

export const sandbox_charge = pgTable('sandbox_charge', {
  /** Of our payment. */
  id: ref().primaryKey(),
  amount: money(),
  status: text().$type<ChargeStatus>().notNull(),
  /** Opens its cashier, where it is paid in an app. */
  token: text().unique(),
  created_at: createdAt(),
})

export const sandbox_review = pgTable('sandbox_review', {
  id: text().primaryKey(),
  kind: text().notNull(),
  text: text().notNull(),
  status: text().$type<Verdict['status']>().notNull(),
  reason: text().notNull().default(''),
  /** Beside "waiting": the number by which a provider is asked for his verdict. */
  granted: text().notNull().default(''),
  /** Opens the sandbox's contract. */
  token: text().unique(),
  /** Where the contract is signed. */
  link: text().notNull().default(''),
  created_at: createdAt(),
})

/** Prints what the phones of a store send, without a printer. */
export const sandbox_printer = pgTable('sandbox_printer', {
  store_id: ref().primaryKey(),
  /** Its address. */
  token: text().notNull().unique(),
  state: text().$type<PrinterState>().notNull().default('on'),
})

export const sandbox_paper = pgTable(
  'sandbox_paper',
  {
    id: id(),
    store_id: storeId(),
    /** In millimetres. */
    width: integer().notNull(),
    /** What has been received so far, in hexadecimal figures. */
    bytes: text().notNull(),
    created_at: createdAt(),
  },
  t => [index().on(t.store_id, t.id)],
)
