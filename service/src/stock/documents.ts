// What all documents of the stock have in common.
import type { Id } from '@velmora/contract/wire'
import { and, getTableName, gte, lt, sql, type Column } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import { z } from 'zod'
import { dateText, timeText } from '../platform/dates'
import { day, filled, id, json, lines, money, text } from '../platform/input'
import type { Shop } from '../platform/shop'

/** The id and the number of a new one, such as "CG202701311004". */
export async function newDocument(shop: Shop, table: PgTable, letters: string): Promise<{ id: Id; order_no: string }> {
  const { rows } = await shop.tx.execute<{ id: Id }>(sql`select nextval(pg_get_serial_sequence(${getTableName(table)}, 'id')) as id`)
  const { id } = rows[0]!
  return { id, order_no: `${letters}${dateText(shop.now()).replaceAll('-', '')}${id}` }
}

/** What a filter asks for. */
export const dateFilter = { start_time: day, end_time: day }

/** From one day to another; either may be open. */
export const onDays = (column: Column, { start_time, end_time }: { start_time?: string | null; end_time?: string | null }) =>
  and(start_time ? gte(column, sql`${start_time}::date`) : undefined, end_time ? lt(column, sql`${end_time}::date + 1`) : undefined)

/** When the business was: to the second, unless it was written down on another day. */
export const businessTime = ({ time, created_at }: { time: string; created_at: Date }) =>
  dateText(created_at) === time ? timeText(created_at) : time

export const remarks = text(500)
/** How many there are of an item; parts of one count. */
export const quantity = filled(money, '请输入商品数量')
/** A stocktake names all that a store has, and a new branch may get some of each. */
export const goodsLines = <T extends z.ZodType>(line: T) => json(lines(line, 5000), [])
export const documentLines = <T extends z.ZodRawShape>(extraFields: T) =>
  goodsLines(z.object({ product_id: id, number: quantity, ...extraFields }))
