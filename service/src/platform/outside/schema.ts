import type { WaitingReturn } from '@velmora/contract/finance/online-balance'
import { sql } from 'drizzle-orm'
import { boolean, index, integer, jsonb, pgTable, text } from 'drizzle-orm/pg-core'
import { count, createdAt, id, money, ref, storeId, time } from '../database/columns'
import type { ChargeStatus, Payee, Provider, SmsTerms, Verdict } from './index'
import type { PrinterState } from './printer'

/** What a store pays for in a provider's app. */
export const in_app_payment = pgTable(
  'in_app_payment',
  {
    id: id(),
    store_id: storeId(),
    admin_id: ref().notNull(),
    payee: ref().$type<Payee>().notNull().default(0),
    /** Of the post that asked for it. */
    key: text().unique(),
    /** What is paid for: the area knows it by this kind and id. */
    kind: text().notNull(),
    source_id: ref().notNull(),
    provider: text().$type<Provider>().notNull(),
    money: money(),
    status: text().$type<ChargeStatus>().notNull().default('waiting'),
    created_at: createdAt(),
    /** Since when nothing more is to be done with it. */
    done_at: time(),
  },
  t => [
    index().on(t.kind, t.source_id),
    index()
      .on(t.created_at)
      .where(sql`done_at is null`),
  ],
)

/** What has been asked of payment providers: after a crash, too, it is known whom to ask about it. */
export const provider_payment = pgTable(
  'provider_payment',
  {
    /** Ours. */
    reference: text().primaryKey(),
    /** By which the provider knows it. An older database that was put back may give our own once more. */
    number: text().notNull().unique(),
    /** Whose customer paid, whoever gets it. */
    store_id: ref().notNull().default(0),
    payee: ref().$type<Payee>().notNull(),
    provider: text().$type<Provider>().notNull(),
    money: money(),
    /** Collected from the customer's code; else he pays in the provider's app. */
    by_code: boolean().notNull(),
    /** Until then it may still reach the provider, who does not know it yet. */
    expires_at: time().notNull(),
    /** How often its return has been begun: what the provider has closed takes a new number. */
    refunds: count(),
    /** Why its return does not get through. */
    stuck: text().$type<WaitingReturn['reason']>(),
    created_at: createdAt(),
  },
  t => [
    index('stuck_returns')
      .on(t.store_id)
      .where(sql`stuck is not null`),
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
  id: text().primaryKey(),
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
