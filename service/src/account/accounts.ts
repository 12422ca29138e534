// How accounts come to be, and how their owners change the phone number and the password they sign in with.
import type { OwnAccountCalls } from '@velmora/contract/account/accounts'
import type { SignInReply } from '@velmora/contract/account/sign-in'
import type { Id } from '@velmora/contract/wire'
import { and, eq, isNull, ne, or } from 'drizzle-orm'
import { z } from 'zod'
import type { Tx } from '../platform/database/database'
import { calls } from '../platform/http/calls'
import { forgive } from '../platform/http/limits'
import { endSessions, hashPassword } from '../platform/http/session'
import { id, mobile, password, text } from '../platform/input'
import { admin, store } from '../platform/schema'
import { saveSetting } from '../platform/settings'
import { refuse, type Desk, type SignedIn, type Steps } from '../platform/shop'
import { confirmPassword, findAccount, passwordOf, welcome } from './sign-in'
import { byCode, checkCode, numberTaken, takeCode, type Proof } from './sms-code'
import { knownTrade } from './trades'
import { isUsual } from './usual-passwords'

/** Refuses a number, or a name, by which somebody else signs in. */
async function needFree(tx: Tx, account: string, except: Id = 0) {
  const [taken] = await tx
    .select({ id: admin.id })
    .from(admin)
    .where(and(or(eq(admin.username, account), eq(admin.mobile, account)), isNull(admin.deleted_at), ne(admin.id, except)))
    .limit(1)
  if (taken) refuse(numberTaken)
}

/** Sets a password by a code. The code is tested first: to digest a password takes long, and anybody may post one. */
const setPassword = <T>(steps: Steps<Desk>, proof: Proof, password: string, set: (desk: Desk, password_hash: string) => Promise<T>) =>
  byCode(steps, proof, async () => {
    await steps.transact(desk => checkCode(desk, proof))
    const password_hash = await hashPassword(password)
    return steps.transact(async desk => {
      await takeCode(desk, proof)
      return set(desk, password_hash)
    })
  })

/** From its first bill on it is asked how that was paid: else nobody could count the till in the evening. */
export async function openStore(tx: Tx, values: typeof store.$inferInsert): Promise<typeof store.$inferSelect> {
  const [opened] = await tx.insert(store).values(values).returning()
  await saveSetting({ tx, store: opened!.id }, 'payment_commission', { payment_method_open: 1 })
  return opened!
}

/** Opens a shop: its first store and its administrator, who is signed in at once. */
async function register(
  steps: Steps<Desk>,
  sent: { mobile: string; password: string; code: string; nickname: string; industry_id: number },
): Promise<SignInReply> {
  const { mobile, nickname, industry_id } = sent
  knownTrade(industry_id)
  await steps.transact(({ tx }) => needFree(tx, mobile))
  return setPassword(steps, { mobile, event: 'register', code: sent.code }, sent.password, async ({ tx, now }, password_hash) => {
    const opened = await openStore(tx, { nickname, industry_id, mobile, number: '0001', contacts_mobile: mobile })
    const [owner] = await tx
      .insert(admin)
      .values({ store_id: opened.id, username: mobile, mobile, name: '管理员', is_admin: 1, password_hash })
      .returning()
    return welcome(tx, owner!.id, now(), steps.address)
  })
}

/** A new password for whoever holds the phone; nobody stays signed in with the old one. */
async function retrievePassword(steps: Steps<Desk>, sent: { mobile: string; password: string; code: string }): Promise<null> {
  const { mobile, code } = sent
  const id = await setPassword(steps, { mobile, event: 'resetpwd', code }, sent.password, async ({ tx }, password_hash) => {
    const { id } = (await findAccount(tx, mobile)) ?? refuse('用户不存在')
    await tx.update(admin).set({ password_hash }).where(eq(admin.id, id))
    await endSessions(tx, id)
    return id
  })
  // Whoever forgot it may have tried too often.
  await forgive(steps, passwordOf(id))
  return null
}

/** Makes a number the one by which the caller signs in; an administrator's is his store's number too. */
async function takeNumber(shop: SignedIn, proof: Proof, first = false) {
  const { tx } = shop
  const { mobile } = proof
  const [who] = await tx.select().from(admin).where(eq(admin.id, shop.admin.id))
  // The same post may come again, because its reply was lost.
  if (who!.mobile === mobile) return
  // To replace one takes the password.
  if (first && who!.mobile) refuse('该账号已绑定手机号，请在“修改手机号”中更换')
  await needFree(tx, mobile, who!.id)
  await takeCode(shop, proof)
  await tx
    .update(admin)
    .set({ mobile, username: who!.username === who!.mobile ? mobile : who!.username })
    .where(eq(admin.id, who!.id))
  if (who!.is_admin) await tx.update(store).set({ mobile }).where(eq(store.id, who!.store_id))
}

async function bindMobile(steps: Steps, sent: { mobile: string; code: string; nickname: string; avatar: string }): Promise<null> {
  const proof: Proof = { mobile: sent.mobile, event: 'bind', code: sent.code }
  const bind = async (shop: SignedIn) => {
    await takeNumber(shop, proof, true)
    const { nickname, avatar } = sent
    if (shop.admin.is_admin)
      await shop.tx
        .update(store)
        .set({ nickname, ...(avatar && { avatar }) })
        .where(eq(store.id, shop.admin.store_id))
  }
  await byCode(steps, proof, () => steps.transact(bind))
  return null
}

async function editMobile(steps: Steps, sent: { password: string; mobile: string; code: string }): Promise<null> {
  const proof: Proof = { mobile: sent.mobile, event: 'changemobile', code: sent.code }
  await confirmPassword(steps, sent)
  await byCode(steps, proof, () => steps.transact(shop => takeNumber(shop, proof)))
  return null
}

/** Ends every other sign-in: whoever knew the old password is out. */
async function editPassword(steps: Steps, sent: { old_password: string; password: string }): Promise<null> {
  await confirmPassword(steps, { password: sent.old_password })
  const password_hash = await hashPassword(sent.password)
  await steps.transact(async ({ tx, admin: { id }, session }) => {
    await tx.update(admin).set({ password_hash }).where(eq(admin.id, id))
    await endSessions(tx, id, session)
  })
  return null
}

export const newPassword = z
  .string()
  .min(6, '密码至少6位')
  .max(32, '密码最多32位')
  .refine(password => !isUsual(password), '密码过于简单，请换一个')
const code = text(6)
const storeName = text(15, 1, '请输入店铺名称')

/** The new password as typed twice. */
const confirmed = <Sent extends { password: string; confirm_password: string }>(input: z.ZodType<Sent>) =>
  input.refine(sent => sent.password === sent.confirm_password, '两次输入不一致')

export default calls<OwnAccountCalls>({
  '/register': {
    open: true,
    tries: 50,
    writes: true,
    input: z.object({ mobile, password: newPassword, code, nickname: storeName, industry_id: id }),
    steps: register,
  },
  '/retrieve/password': {
    open: true,
    tries: 50,
    writes: true,
    input: confirmed(z.object({ mobile, password: newPassword, confirm_password: password, code })),
    steps: retrievePassword,
  },
  '/bind/mobile': {
    writes: true,
    anybody: 'it concerns the account itself',
    input: z.object({ mobile, code, nickname: storeName, avatar: text(500) }),
    steps: bindMobile,
  },
  '/checkStoreMobile': {
    input: z.object({ mobile }),
    async run({ tx, admin }, sent) {
      await needFree(tx, sent.mobile, admin.id)
      return null
    },
  },
  '/edit/mobile': {
    writes: true,
    anybody: 'it concerns the account itself',
    input: z.object({ password, mobile, code }),
    steps: editMobile,
  },
  '/edit/password': {
    writes: true,
    anybody: 'it concerns the account itself',
    input: confirmed(z.object({ old_password: password, password: newPassword, confirm_password: password })),
    steps: editPassword,
  },
})
