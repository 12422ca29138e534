import { index, integer, jsonb, pgTable, text } from 'drizzle-orm/pg-core'
import { createdAt, id, money, neverNegative, storeId } from '../platform/database/columns'

/** Records of the system that a store used before: they are only looked at. */
export const imported_records = pgTable(
  'imported_records',
  {
    id: id(),
    store_id: storeId(),
    /** 0 a card opened, 1 a consumption, 2 a card renewed. */
    kind: integer().notNull(),
    /** 1 a card of counts, 2 one of stored value, 0 none. */
    card_type: integer().notNull().default(0),
    name: text().notNull().default(''),
    mobile: text().notNull().default(''),
    /** The vehicle that was served, that of the customer, and his further ones. */
    car_number: text().notNull().default(''),
    account_car_number: text().notNull().default(''),
    car_numbers: jsonb().$type<string[]>().notNull().default([]),
    money: money(),
    send_money: money(),
    /** What was left on the card. */
    balance: money(),
    items: jsonb().$type<{ title: string; price: string; number: number; left: number }[]>().notNull().default([]),
    remark: text().notNull().default(''),
    created_at: createdAt(),
  },
  t => [index().on(t.store_id, t.created_at), neverNegative(t.money, t.send_money, t.balance)],
)
