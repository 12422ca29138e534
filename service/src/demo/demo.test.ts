import { tmpdir } from 'node:os'
import { lt, max, min, ne, sql } from 'drizzle-orm'
import { afterAll, expect, test } from 'vitest'
import { closeDemo, fillDemo, inside } from '.'
import { handlers, hooks } from '../areas'
import { online_ledger } from '../finance/schema'
import { users } from '../members/schema'
import { connect, transact } from '../platform/database/database'
import { openHttp, type Service } from '../platform/http/http'
import { connectOutside } from '../platform/outside/connect'
import { copyDatabase } from '../platform/testing'
import { record_pay, records } from '../sales/schema'
import { audit } from '../sales/settle/audit'
import { stock } from '../stock/schema'
import { daysAgo } from './calendar'
import { look, twoMonths } from './parts/history'

// A Saturday.
const now = new Date('2026-06-13 17:30')
const db = connect(await copyDatabase(), 8)
const service: Service = { db, outside: connectOutside('sandbox', db), dataDir: tmpdir(), now: () => now, hooks }
const http = openHttp(service, handlers)
afterAll(async () => {
  await http.close()
  await db.close()
})

test('the demo shop has done business for two months, and its books agree', { timeout: 240_000 }, async () => {
  // Two services may start at once.
  await Promise.all([fillDemo(http, service, 'secret'), fillDemo(http, service, 'secret')])
  expect(await transact(db, audit)).toEqual([])

  const hour = sql`extract(hour from ${records.created_at} + interval '30 minutes')`
  const [business] = await db
    .select({
      bills: sql<number>`count(*)`,
      first: min(records.created_at),
      last: max(records.created_at),
      closed: sql<number>`count(*) filter (where ${hour} not between 10 and 21)`,
    })
    .from(records)
  expect(business!.bills).toBeGreaterThan(600)
  expect(business).toMatchObject({ closed: 0 })
  expect(business!.first! < daysAgo(now, 60)).toBe(true)
  expect(business!.last! > daysAgo(now, 0, 12 * 60) && business!.last! <= now).toBe(true)

  expect(await db.$count(stock, lt(stock.stock, '0'))).toBe(0)
  expect(await db.selectDistinct({ id: record_pay.payment_id }).from(record_pay)).toHaveLength(9)
  expect(await db.selectDistinct({ type: records.type }).from(records).where(ne(records.refund, 1))).toHaveLength(6)
  // Lists of members begin with whoever came last, those of online payments with the latest.
  for (const table of [users, online_ledger]) {
    const newer = db
      .select({ late: sql<boolean>`${table.created_at} < lag(${table.created_at}) over (order by ${table.id})`.as('late') })
      .from(table)
      .as('newer')
    expect(await db.$count(newer, sql`late`)).toBe(0)
  }
})

test('whoever looks later on the same day finds the same bills, and those since', async () => {
  const found = await inside(service, look)
  const visitsAt = (hours: number) => {
    const now = daysAgo(found.now, 0, hours * 60)
    const members = found.members.filter(({ created_at }) => created_at <= now)
    return [...twoMonths({ ...found, members, now })].map(day => day.flatMap(visit => visit.map(({ time }) => time.getTime())))
  }
  const [early, noon, evening] = [visitsAt(8), visitsAt(13), visitsAt(22)]
  expect(early.at(-1)).toEqual([])
  expect(noon.at(-1)).not.toEqual([])
  expect(evening.at(-1)).toEqual(expect.arrayContaining(noon.at(-1)!))
  expect([noon.slice(0, -1), evening.slice(0, -1)]).toEqual([early.slice(0, -1), early.slice(0, -1)])
})

test('nobody signs in to it where people deal with real money', async () => {
  const signIn = async (password: string) =>
    (await http.inject({ method: 'POST', url: '/api/login/password', payload: { account: 'demo', password } })).json()
  const { data } = await signIn('secret')
  await closeDemo(service)
  expect((await http.inject({ method: 'POST', url: '/api/store/info', payload: {}, headers: { apitoken: data.token } })).json().code).toBe(
    -999,
  )
  expect((await signIn('secret')).code).toBe(-1)
  await fillDemo(http, service, 'secret')
  expect((await signIn('secret')).code).toBe(0)
})
