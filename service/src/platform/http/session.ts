import { createHash, randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { menuTree, type Right } from '@velmora/contract/rights'
import { day } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, eq, gt, isNull, ne, sql } from 'drizzle-orm'
import type { Tx } from '../database/database'
import { placeholder, prepared } from '../database/prepared'
import { admin, session, store } from '../schema'
import type { Admin } from '../shop'
import { turns } from './turns'

/** A sign-in ends after this time without use. */
const lifetime = 30 * day

const digestSlowly = promisify(scrypt) as (password: string, salt: Buffer, length: number, options: object) => Promise<Buffer>
const cost = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 2 ** 20 }
/** There are four threads, by which long replies are compressed, too. */
const hashing = turns(2)
const derive = (password: string, salt: Buffer) => hashing(salt.toString('hex'), () => digestSlowly(password, salt, 32, cost))

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  return `${salt.toString('base64')}:${(await derive(password, salt)).toString('base64')}`
}

export async function samePassword(password: string, hash: string): Promise<boolean> {
  const [salt, key] = hash.split(':').map(part => Buffer.from(part, 'base64'))
  return !!salt && !!key && timingSafeEqual(await derive(password, salt), key)
}

export function digest(text: string): string {
  return createHash('sha256').update(text).digest('base64url')
}

export async function startSession(tx: Tx, admin_id: Id, now: Date): Promise<string> {
  const token = randomBytes(32).toString('base64url')
  await tx.insert(session).values({ token_hash: digest(token), admin_id, seen_at: now })
  return token
}

export async function endSession(tx: Tx, key: string) {
  await tx.delete(session).where(eq(session.token_hash, key))
}

/** Ends an account's sign-ins, all or all but one. */
export async function endSessions(tx: Tx, admin_id: Id, except = '') {
  await tx.delete(session).where(and(eq(session.admin_id, admin_id), ne(session.token_hash, except)))
}

const routes = new Map(menuTree.flatMap(group => (group.children ?? []).map(item => [String(item.id), item.route as Right])))

export interface SignIn {
  key: string
  admin: Admin
  /** The store that he works in; none where he may not. */
  store: Id | undefined
  /** The first store of its chain. */
  chain: Id
  rights: Set<Right>
  /** Whether it is time to note that the sign-in is still in use. */
  stale: boolean
}

const openSession = prepared(tx =>
  tx
    .select({ session, admin, at: { id: store.id, parent_id: store.parent_id } })
    .from(session)
    .innerJoin(admin, eq(admin.id, session.admin_id))
    .leftJoin(store, and(eq(store.id, sql`coalesce(${placeholder('store')}::bigint, ${admin.store_id})`), isNull(store.deleted_at)))
    .where(
      and(
        eq(session.token_hash, placeholder('key')),
        gt(session.seen_at, placeholder('since')),
        eq(admin.status, 1),
        isNull(admin.deleted_at),
      ),
    )
    .prepare('open_session'),
)

/** An administrator works in every store of the chain below his own, an operator in his store. Nothing named is one's own store. */
export async function findSession(tx: Tx, token: string, store: Id | null, now: Date): Promise<SignIn | undefined> {
  if (!token) return
  const [found] = await openSession(tx, { key: digest(token), store, since: new Date(now.getTime() - lifetime) })
  if (!found) return
  const { session, admin, at } = found
  const allowed = at?.id === admin.store_id || (admin.is_admin === 1 && at?.parent_id === admin.store_id)
  return {
    key: session.token_hash,
    admin,
    store: allowed ? at?.id : undefined,
    chain: at?.parent_id ?? admin.store_id,
    rights: new Set(admin.menus.flatMap(id => routes.get(id) ?? [])),
    stale: now.getTime() - session.seen_at.getTime() > day,
  }
}

const asJson = (users_id: Id) => sql`to_jsonb(${users_id}::bigint)`
const otherPasses = (users_id: Id) =>
  sql`(select coalesce(jsonb_agg(one), '[]') from jsonb_array_elements(${session.passed}) as one where one <> ${asJson(users_id)})`

/** Lets a member's cards pay one bill in this sign-in. */
export async function pass(tx: Tx, key: string, users_id: Id) {
  await tx
    .update(session)
    .set({ passed: sql`${otherPasses(users_id)} || ${asJson(users_id)}` })
    .where(eq(session.token_hash, key))
}

/** Uses that up; answers whether it was there. Of several bills at the same time, only one gets it. */
export async function usePass(tx: Tx, key: string, users_id: Id): Promise<boolean> {
  const used = await tx
    .update(session)
    .set({ passed: otherPasses(users_id) })
    .where(and(eq(session.token_hash, key), sql`${session.passed} @> ${asJson(users_id)}`))
    .returning({ admin_id: session.admin_id })
  return used.length > 0
}

export async function keepSession(tx: Tx, { key, admin: { id } }: SignIn, now: Date, last_line: string) {
  await tx.update(session).set({ seen_at: now }).where(eq(session.token_hash, key))
  await tx.update(admin).set({ last_line }).where(eq(admin.id, id))
}
