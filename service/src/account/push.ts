// Messages to everybody who works in a store at the moment: to phones through the push service, to browsers through the event stream.
import type { PushCalls, PushMessage } from '@velmora/contract/account/push'
import { and, eq, ne, sql } from 'drizzle-orm'
import { z } from 'zod'
import { calls } from '../platform/http/calls'
import { tellBrowsers } from '../platform/http/events'
import { text } from '../platform/input'
import { session as signIn } from '../platform/schema'
import { isUndeliverable, type Shop } from '../platform/shop'
import { push_phone } from './schema'

/** Sends a message once the transaction has been committed; `text` is what the phone shows. */
export async function push(
  { tx, store, after, outside }: Pick<Shop, 'tx' | 'store' | 'after' | 'outside'>,
  message: PushMessage,
  text: string,
) {
  await tellBrowsers(tx, store, { ...message, text })
  // On its own, or two tills would wait for each other with the phones of the store.
  after(async db => {
    const phones = await db
      .update(push_phone)
      .set({ badge: sql`${push_phone.badge} + 1` })
      .where(eq(push_phone.store_id, store))
      .returning()
    const send = async ({ jpush_id, badge }: (typeof phones)[number]) => {
      try {
        await outside.send({ kind: 'push', to: jpush_id, text, badge, extras: message })
      } catch (error) {
        if (!isUndeliverable(error)) throw error
        // The app has been removed from it, or given another name.
        await db.delete(push_phone).where(eq(push_phone.jpush_id, jpush_id))
      }
    }
    await Promise.all(phones.map(send))
  })
}

/** A phone belongs to one sign-in and one store, the ones it was last used for. */
async function registerPhone({ tx, session, store }: Shop, { jpush_id }: { jpush_id: string }): Promise<null> {
  // An app that starts may say it twice at once.
  await tx.select({ session: signIn.token_hash }).from(signIn).where(eq(signIn.token_hash, session)).for('no key update')
  const [known] = await tx.select().from(push_phone).where(eq(push_phone.jpush_id, jpush_id))
  if (known?.session === session && known.store_id === store) return null
  const phone = { session, store_id: store, badge: 0 }
  await tx.delete(push_phone).where(and(eq(push_phone.session, session), ne(push_phone.jpush_id, jpush_id)))
  // Another sign-in may register the same phone at this moment.
  await tx
    .insert(push_phone)
    .values({ jpush_id, ...phone })
    .onConflictDoUpdate({ target: push_phone.jpush_id, set: phone })
  return null
}

async function resetBadge({ tx, session }: Shop): Promise<null> {
  await tx.update(push_phone).set({ badge: 0 }).where(eq(push_phone.session, session))
  return null
}

export default calls<PushCalls>({
  '/setJPushId': {
    writes: true,
    anybody: 'it concerns the account itself',
    input: z.object({ jpush_id: text(200, 1) }),
    run: registerPhone,
  },
  '/resetBadge': { writes: true, anybody: 'it concerns the account itself', run: resetBadge },
})
