// The shop that a visitor finds: made once, in an empty database, through the areas' own calls.
import { randomInt } from 'node:crypto'
import type { ApiResponse } from '@velmora/contract/wire'
import { and, eq, isNull } from 'drizzle-orm'
import type { FastifyInstance } from 'fastify'
import { transact } from '../platform/database/database'
import { openLocks } from '../platform/database/locks'
import type { Service } from '../platform/http/http'
import { endSessions, hashPassword, samePassword } from '../platform/http/session'
import { openShop } from '../platform/open-shop'
import { admin, store } from '../platform/schema'
import { readSetting, saveSetting } from '../platform/settings'
import type { SignedIn } from '../platform/shop'
import type { DemoCall, DemoInside } from './calls'
import { fillActivities } from './parts/activities'
import { fillBalance, sortPayments } from './parts/balance'
import { fillBookings } from './parts/bookings'
import { fillCards } from './parts/cards'
import { fillCare } from './parts/care'
import { fillCars } from './parts/cars'
import { fillCoupons } from './parts/coupons'
import { fillDraw } from './parts/draw'
import { fillExpenses } from './parts/expenses'
import { fillHistory } from './parts/history'
import { fillHome } from './parts/home'
import { fillItems } from './parts/items'
import { fillLaundry } from './parts/laundry'
import { fillMall } from './parts/mall'
import { fillMembers } from './parts/members'
import { fillMessages } from './parts/messages'
import { fillOffers } from './parts/offers'
import { fillRecords } from './parts/records'
import { fillReferral } from './parts/referral'
import { fillRewards } from './parts/rewards'
import { fillRooms } from './parts/rooms'
import { fillSettings } from './parts/settings'
import { fillStaff } from './parts/staff'
import { fillStock, fillSuppliers } from './parts/stock'
import { fillSupplies } from './parts/supplies'
import { fillWork } from './parts/work'

const account = 'demo'

/** What each area adds to the shop, in this order. */
const parts: ((call: DemoCall, inside: DemoInside) => Promise<void>)[] = [
  fillSettings,
  fillStaff,
  fillItems,
  fillSuppliers,
  fillCards,
  fillRewards,
  fillOffers,
  fillMembers,
  fillHistory,
  fillRecords,
  fillCare,
  fillExpenses,
  fillBalance,
  fillHome,
  fillBookings,
  fillStock,
  fillMall,
  fillCoupons,
  fillRooms,
  fillLaundry,
  fillSupplies,
  fillMessages,
  fillActivities,
  fillDraw,
  fillCars,
  // From here on bills reward others than their own members: none may be settled side by side.
  fillReferral,
  sortPayments,
  // Pay is settled once all bills are there.
  fillWork,
]

/** Services that start together take turns. */
export async function fillDemo(http: FastifyInstance, service: Service, wanted: string) {
  const locks = openLocks(service.db)
  try {
    await locks.take('demo shop')
    return await fill(http, service, wanted)
  } finally {
    // The lock ends with its connection.
    await locks.close()
  }
}

async function fill(http: FastifyInstance, service: Service, wanted: string) {
  const [any] = await service.db.select({ id: admin.id }).from(admin).limit(1)
  if (!any) await open(service)

  const password = await renewPassword(service, wanted || String(randomInt(100_000, 1_000_000)))
  if (!any) {
    const signIn = await post<{ token: string }>(http, '/login/password', { account, password })
    for (const part of parts)
      await part(
        (path, body) => post(http, path, body, signIn.token),
        run => inside(service, run),
      )
  }
  return password ? { account, password } : undefined
}

async function post<T>(http: FastifyInstance, path: string, body: Record<string, unknown> = {}, token = ''): Promise<T> {
  const reply = await http.inject({ method: 'POST', url: `/api${path}`, payload: body, headers: { apitoken: token } })
  const { code, msg, data } = reply.json<ApiResponse<T>>()
  if (code < 0) throw new Error(`the demo shop cannot be filled: ${path}: ${msg}`)
  return data
}

export async function inside<T>(service: Service, run: (shop: SignedIn) => Promise<T>): Promise<T> {
  return transact(service.db, async tx => {
    const [who] = await tx.select().from(admin).where(eq(admin.username, account))
    // No phone is told of customers who never came.
    return run({ ...openShop(service, who!.store_id, tx, () => {}), admin: who! })
  })
}

async function open({ db, now }: Service) {
  const created_at = new Date(now().getFullYear() - 2, 2, 8, 9)
  await transact(db, async tx => {
    const [head] = await tx
      .insert(store)
      .values({
        nickname: '悦容美容养生馆',
        number: '0001',
        industry_id: 2,
        mobile: '13800000001',
        contacts: '林悦',
        contacts_mobile: '13800000001',
        created_at,
      })
      .returning()
    await tx.insert(store).values({
      parent_id: head!.id,
      nickname: '悦容·滨江店',
      number: '0002',
      industry_id: 2,
      mobile: '13800000002',
      contacts: '周敏',
      contacts_mobile: '13800000002',
      created_at,
    })
    await tx
      .insert(admin)
      .values({ store_id: head!.id, username: account, name: '林悦', mobile: '13800000001', is_admin: 1, password_hash: '', created_at })
  })
}

/** Its customers and its money are made up: where real people are paid, nobody signs in to it unless he has set a password of his own. */
export const closeDemo = (service: Service) => renewPassword(service, '')

/** A new password at each start, unless somebody has set his own: it is printed and never kept in the clear. */
async function renewPassword({ db }: Service, password: string): Promise<string> {
  return transact(db, async tx => {
    const [who] = await tx
      .select()
      .from(admin)
      .where(and(eq(admin.username, account), isNull(admin.deleted_at)))
    if (!who) return ''
    const shop = { tx, store: who.store_id }
    const { password_hash } = await readSetting(shop, 'demo', { password_hash: '' })
    if (who.password_hash !== password_hash) return ''
    const same = await samePassword(password, who.password_hash)
    const hash = same ? who.password_hash : password && (await hashPassword(password))
    if (!hash) await endSessions(tx, who.id)
    await tx.update(admin).set({ password_hash: hash }).where(eq(admin.id, who.id))
    await saveSetting(shop, 'demo', { password_hash: hash })
    return password
  })
}
