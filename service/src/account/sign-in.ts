import type { SignInCalls, SignInReply, StoreRow } from '@velmora/contract/account/sign-in'
import { menuTree } from '@velmora/contract/rights'
import type { Id } from '@velmora/contract/wire'
import { and, eq, gt, isNull, or, type SQL } from 'drizzle-orm'
import { z } from 'zod'
import type { Tx } from '../platform/database/database'
import { calls } from '../platform/http/calls'
import { amongFailures, guarded } from '../platform/http/limits'
import { endSession, samePassword, startSession } from '../platform/http/session'
import { password, text } from '../platform/input'
import { admin, session, store } from '../platform/schema'
import { refuse, type Desk, type Shop, type Steps } from '../platform/shop'

async function signIn(steps: Steps<Desk>, sent: { account: string; password: string }): Promise<SignInReply> {
  const found = await steps.transact(({ tx }) => findAccount(tx, sent.account))
  const prove = async () => {
    const account = found ?? refuse('用户不存在')
    await testPassword(steps, account, sent.password)
    return account
  }
  // Whoever goes through many accounts is stopped, but none that was last open on the same line.
  const { id, status } = await (found && isHome(steps, found) ? prove() : amongFailures(steps, 'sign-in', 30, 10, prove))
  if (status !== 1) refuse('该账号已停用，请联系管理员')
  return steps.transact(({ tx, now }) => welcome(tx, id, now(), steps.address))
}

type Account = typeof admin.$inferSelect

/** Whether the account was last open on this line: whatever strangers try elsewhere, it can be opened there. */
const isHome = (steps: Steps<Desk>, { last_line }: Account) => last_line === steps.address

/** Names the count of wrong passwords. */
export const passwordOf = (admin_id: Id) => `password ${admin_id}`

async function testPassword(steps: Steps<Desk>, account: Account, password: string) {
  const all = isHome(steps, account) ? Infinity : 100
  await guarded(steps, passwordOf(account.id), { each: 10, all, minutes: 10 }, async () => {
    if (!(await samePassword(password, account.password_hash))) refuse('密码错误')
  })
}

/** Whoever signs in with this name or phone number. */
export async function findAccount(tx: Tx, account: string) {
  const [found] = await tx
    .select()
    .from(admin)
    .where(and(or(eq(admin.username, account), eq(admin.mobile, account)), isNull(admin.deleted_at)))
  return account ? found : undefined
}

/** Starts a sign-in and answers what the app keeps of it. */
export async function welcome(tx: Tx, admin_id: Id, now: Date, last_line: string): Promise<SignInReply> {
  const [found] = await tx.update(admin).set({ last_line }).where(eq(admin.id, admin_id)).returning()
  const who = found!
  return {
    token: await startSession(tx, who.id, now),
    data: {
      is_admin: who.is_admin === 1 ? 1 : 0,
      admin_name: who.name,
      allMenus: menuTree,
      menus: who.menus,
      default_store: (await storeRows(tx, eq(id, who.store_id)))[0] ?? refuse('该账号所属的店铺已删除，请联系管理员'),
    },
  }
}

const { id, nickname, avatar, parent_id, industry_id, mobile } = store

export const storeRows = (tx: Tx, where?: SQL, closed?: SQL): Promise<StoreRow[]> =>
  tx
    .select({ id, nickname, avatar, parent_id, industry_id, mobile })
    .from(store)
    .where(and(or(isNull(store.deleted_at), closed), where))
    .orderBy(id)

/** Refuses unless this is the password of whoever signed in. */
export async function confirmPassword(steps: Steps, { password }: { password: string }): Promise<null> {
  const who = await steps.transact(async ({ tx, admin: { id } }) => (await tx.select().from(admin).where(eq(admin.id, id)))[0]!)
  await testPassword(steps, who, password)
  return null
}

/** The phone's push messages end with the sign-in. */
async function signOut({ tx, session }: Shop): Promise<null> {
  await endSession(tx, session)
  return null
}

/** Opens, for some minutes, what cannot be undone. */
async function checkPassword(steps: Steps, sent: { password: string }): Promise<null> {
  await confirmPassword(steps, sent)
  await steps.transact(({ tx, session: key, now }) => tx.update(session).set({ confirmed_at: now() }).where(eq(session.token_hash, key)))
  return null
}

/** Refuses unless this sign-in has just proved its password; each proof is good once. */
export async function needConfirmed({ tx, session: key, now }: Shop) {
  const since = new Date(now().getTime() - 5 * 60_000)
  const proved = await tx
    .update(session)
    .set({ confirmed_at: null })
    .where(and(eq(session.token_hash, key), gt(session.confirmed_at, since)))
    .returning()
  if (!proved.length) refuse('请验证登录密码')
}

export default calls<SignInCalls>({
  '/login/password': { open: true, writes: true, input: z.object({ account: text(100), password }), steps: signIn },
  '/login/out': { writes: true, anybody: 'it concerns the account itself', run: signOut },
  '/menu/tree': { run: () => ({ menu: menuTree }) },
  '/checkPassword': { writes: true, anybody: 'it concerns the account itself', input: z.object({ password }), steps: checkPassword },
})
