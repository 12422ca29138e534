import { MassSmsStatus, type MassSendType } from '@velmora/contract/messaging/batches'
import type { NoticeTemplateStatus } from '@velmora/contract/messaging/notices'
import type { SmsSignatureStatus } from '@velmora/contract/messaging/signatures'
import type { SmsTemplateStatus, SmsTemplateType } from '@velmora/contract/messaging/templates'
import type { Flag, Id } from '@velmora/contract/wire'
import { sql } from 'drizzle-orm'
import { index, integer, jsonb, pgTable, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { count, createdAt, flag, id, money, neverNegative, ref, storeId, time } from '../platform/database/columns'
import type { Template } from '../platform/outside/texts'
import { admin } from '../platform/schema'

/** SMS that stores have paid for and not sent yet. */
export const sms_credit = pgTable('sms_credit', { store_id: ref().primaryKey(), number: count() }, t => [neverNegative(t.number)])

export const sms_log = pgTable(
  'sms_log',
  {
    id: id(),
    store_id: storeId(),
    /** Above zero what was added, below what was spent. */
    number: integer().notNull(),
    remarks: text().notNull(),
    created_at: createdAt(),
  },
  t => [index().on(t.store_id, t.id)],
)

/** Packages of SMS that stores buy. */
export const sms_order = pgTable('sms_order', {
  id: id(),
  store_id: storeId(),
  admin_id: ref().notNull(),
  name: text().notNull(),
  number: integer().notNull(),
  money: money(),
  created_at: createdAt(),
  paid_at: time(),
})

export const sms_signature = pgTable(
  'sms_signature',
  {
    id: id(),
    store_id: storeId(),
    status: integer().$type<SmsSignatureStatus>().notNull().default(1),
    company_name: text().notNull(),
    no: text().notNull(),
    name: text().notNull(),
    id_number: text().notNull(),
    mobile: text().notNull(),
    content: text().notNull(),
    report_phone: text().notNull().default(''),
    image: text().notNull(),
    id_card_front: text().notNull(),
    id_card_back: text().notNull(),
    id_card_hold: text().notNull(),
    signature: text().notNull().default(''),
    reason: text().notNull().default(''),
    created_at: createdAt(),
  },
  t => [uniqueIndex().on(t.store_id)],
)

export const sms_template = pgTable(
  'sms_template',
  {
    id: id(),
    store_id: storeId(),
    type: integer().$type<SmsTemplateType>().notNull(),
    name: text().notNull(),
    content: text().notNull(),
    remark: text().notNull(),
    status: count().$type<SmsTemplateStatus>(),
    reason: text().notNull().default(''),
    temp_code: text().notNull().default(''),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id)],
)

export const notice_template = pgTable(
  'notice_template',
  {
    id: id(),
    store_id: storeId(),
    title: text().notNull(),
    remark: text().notNull(),
    status: count().$type<NoticeTemplateStatus>(),
    reason: text().notNull().default(''),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id)],
)

/** What a store has written to many members at once. */
export const mailing = pgTable(
  'mailing',
  {
    id: id(),
    store_id: storeId(),
    kind: text().$type<'sms' | 'wechat'>().notNull(),
    /** Of a notice. */
    title: text().notNull().default(''),
    content: text().notNull(),
    /** Of SMS. */
    signature: text().notNull().default(''),
    /** Without it the store has written it. */
    template: jsonb().$type<Template>(),
    type: integer().$type<MassSendType>().notNull(),
    /** Those who were chosen, whether or not they could be reached. */
    users_ids: jsonb().$type<Id[]>().notNull().default([]),
    /** How many it goes to, and for how many SMS that counts. */
    number: count(),
    pieces: count(),
    /** What a store writes itself waits until it has been approved. */
    status: integer().$type<MassSmsStatus>().notNull().default(MassSmsStatus.approved),
    reason: text().notNull().default(''),
    /** The number under which it was. */
    approved: text().notNull().default(''),
    /** Who sent it. */
    admin_id: ref().references(() => admin.id),
    created_at: createdAt(),
  },
  t => [index().on(t.store_id, t.kind, t.id)],
)

/** Whatever is on its way to a member: it goes out within minutes, once. */
export const outgoing = pgTable(
  'outgoing',
  {
    id: id(),
    store_id: storeId(),
    kind: text().$type<'sms' | 'wechat'>().notNull(),
    /** A phone number, or an `openid`. */
    to: text().notNull(),
    /** Whose it is, where he was one of many. */
    users_id: ref(),
    /** What the store reads of it in its log of SMS. */
    about: text().notNull().default(''),
    /** What it says, unless that stands in its mailing. */
    mailing_id: ref().references(() => mailing.id),
    text: text().notNull().default(''),
    template: jsonb().$type<Template>(),
    /** The number of a text that the store wrote itself. */
    approved: text().notNull().default(''),
    /** How many SMS it counts for, and whether the store has paid for them. */
    pieces: count(),
    paid: flag().$type<Flag>(),
    /** Its place in a mailing: a large one keeps nobody waiting. */
    place: count(),
    /** Nobody wants to read it later. */
    until: time(),
    taken_at: time(),
    /** Why it has not gone out yet, in words for the store. */
    refusal: text().notNull().default(''),
    /** Since when nothing more is to be done with it. */
    done_at: time(),
    created_at: createdAt(),
  },
  t => [
    index('outgoing_next')
      .on(t.place, t.id)
      .where(sql`done_at is null`),
    index().on(t.mailing_id, t.id),
  ],
)
