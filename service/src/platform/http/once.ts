// A post that may come again, because its reply was lost, is carried out once.
import type { ApiResponse, Id } from '@velmora/contract/wire'
import { and, eq } from 'drizzle-orm'
import { transact, type Database, type Tx } from '../database/database'
import type { Locks } from '../database/locks'
import { request_keys } from '../schema'
import { Refusal, refuse } from '../shop'
import { digest } from './session'

export interface Post {
  store: Id
  admin: Id
  path: string
  key: string
  sent: unknown
  /** What becomes of what it brought, should it be refused. */
  wasted?: (tx: Tx) => Promise<unknown>
}

/** Only digests are kept, and that of the body takes the key to make: from the rows nobody guesses what was posted. */
const digestsOf = ({ key, sent }: Post) => ({ key: digest(key), body: digest(`${key} ${digest(JSON.stringify(sent ?? null))}`) })

const row = (post: Post) =>
  and(
    eq(request_keys.store_id, post.store),
    eq(request_keys.admin_id, post.admin),
    eq(request_keys.path, post.path),
    eq(request_keys.key, digest(post.key)),
  )

/** Takes the key, or answers what the same post got before; one whose transaction is still open is waited for. */
export async function claim(tx: Tx, post: Post): Promise<ApiResponse | undefined> {
  // It begins with the store in which the screen was opened.
  const store = Number.parseInt(post.key)
  const { wasted: keep } = post
  if (store && store !== post.store) refuse('门店已切换，请重新操作', { keep })
  const digests = digestsOf(post)
  const claimed = await tx
    .insert(request_keys)
    .values({ store_id: post.store, admin_id: post.admin, path: post.path, ...digests })
    .onConflictDoNothing()
    .returning({ key: request_keys.key })
  if (claimed.length) return

  const [earlier] = await tx.select().from(request_keys).where(row(post))
  // Without a reply it was cut off, and runs again.
  if (earlier!.body === digests.body) return (earlier!.reply as ApiResponse | null) ?? undefined
  if (!earlier!.reply) refuse('上次提交没有完成，请原样再提交一次', { keep })
  const time = earlier!.created_at.toTimeString().slice(0, 5)
  refuse(`${time} 提交的内容已经保存成功，本次改动没有保存，请核对记录`, { keep })
}

export async function keepReply(tx: Tx, post: Post, reply: ApiResponse) {
  await tx.update(request_keys).set({ reply }).where(row(post))
}

/** The same for a post that takes several transactions: its key is under way from the first on, and a refusal frees it. */
export async function onceInSteps(db: Database, locks: Locks, post: Post, run: () => Promise<ApiResponse>): Promise<ApiResponse> {
  const free = await locks.take(`post ${post.admin} ${post.path} ${post.key}`)
  try {
    const earlier = await transact(db, tx => claim(tx, post))
    if (earlier) return earlier
    const reply = await run().catch(async error => {
      if (error instanceof Refusal) await transact(db, tx => tx.delete(request_keys).where(row(post)))
      throw error
    })
    await transact(db, tx => keepReply(tx, post, reply))
    return reply
  } finally {
    free()
  }
}
