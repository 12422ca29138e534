// A form may post again because a reply was lost, and hold something else by then: only the first post that arrives is carried out.
import type { ApiResponse, Earlier, Id, Money } from '@velmora/contract/wire'
import { and, eq, sql } from 'drizzle-orm'
import { transact, type Database, type Tx } from '../database/database'
import type { Locks } from '../database/locks'
import { placeholder, prepared } from '../database/prepared'
import { request_keys } from '../schema'
import { Refusal, refuse } from '../shop'
import { digest } from './session'

/** An opened form: who has it, and its key. */
interface Form {
  store: Id
  admin: Id
  key: string
}

export interface Post extends Form {
  path: string
  sent: unknown
  /** What is written if the post is refused: money that came with it goes back. */
  whenRefused?: (tx: Tx) => Promise<unknown>
}

const thisKey = and(eq(request_keys.admin_id, placeholder('admin')), eq(request_keys.key, placeholder('key')))

const takeKey = prepared(tx =>
  tx
    .insert(request_keys)
    .values({
      store_id: placeholder('store'),
      admin_id: placeholder('admin'),
      key: placeholder('key'),
      body: placeholder('body'),
      money: placeholder('money'),
    })
    .onConflictDoNothing()
    .returning({ key: request_keys.key })
    .prepare('take_key'),
)
const findKey = prepared(tx => tx.select().from(request_keys).where(thisKey).prepare('find_key'))
const storeReply = prepared(tx =>
  tx
    .update(request_keys)
    .set({ reply: sql`${placeholder('reply')}` })
    .where(thisKey)
    .prepare('keep_reply'),
)
const freeKey = prepared(tx => tx.delete(request_keys).where(thisKey).prepare('free_key'))

const rowOf = ({ store, admin, key }: Form) => ({ store, admin, key: digest(key) })

const earlierOf = ({ reply, money, created_at }: typeof request_keys.$inferSelect): Earlier => ({
  time: created_at.toTimeString().slice(0, 5),
  money,
  data: (reply as ApiResponse).data,
})

/** Takes the key, or answers what the same post got before; one whose transaction is still open is waited for. */
export async function claim(tx: Tx, post: Post): Promise<ApiResponse | undefined> {
  // It begins with the store in which the screen was opened.
  const store = Number.parseInt(post.key)
  const details = { keep: post.whenRefused }
  if (store && store !== post.store) refuse('门店已切换，请重新操作', details)
  const keyRow = rowOf(post)
  // Only digests are kept, the body's together with the key: nobody can guess from the rows what was posted.
  const body = digest(`${post.key} ${post.path} ${digest(JSON.stringify(post.sent ?? null))}`)
  const { due, money } = (post.sent ?? {}) as { due?: Money; money?: Money }
  if ((await takeKey(tx, { ...keyRow, body, money: Number(due ?? money) || null })).length) return

  const [found] = await findKey(tx, keyRow)
  if (!found!.body) refuse('本次操作已取消，请重新提交', { ...details, reason: 'ended' })
  // Without a reply it was cut off, and runs again.
  if (found!.body === body) return (found!.reply as ApiResponse | null) ?? undefined
  if (!found!.reply) refuse('上次提交没有完成，请原样再提交一次', details)
  const earlier = earlierOf(found!)
  const amount = earlier.money ? `（￥${earlier.money}）` : ''
  refuse(`${earlier.time} 提交的内容已经保存成功${amount}，本次改动没有保存，请核对记录`, {
    ...details,
    reason: 'booked',
    data: { earlier },
  })
}

export const keepReply = (tx: Tx, post: Post, reply: ApiResponse) => storeReply(tx, { ...rowOf(post), reply: JSON.stringify(reply) })

/** Gives up a form: nothing can be booked under its key any more. If something has been already, that is the answer. */
export async function giveBack(tx: Tx, form: Form): Promise<Earlier | undefined> {
  const keyRow = rowOf(form)
  if ((await takeKey(tx, { ...keyRow, body: null, money: null })).length) return
  const [found] = await findKey(tx, keyRow)
  if (!found!.body) return
  return found!.reply ? earlierOf(found!) : refuse('上次提交还没有完成，请稍后再试')
}

/** Carries out a post that takes several transactions, once: its key is taken before the first of them, and a refusal frees it. */
export async function onceInSteps(db: Database, locks: Locks, post: Post, run: () => Promise<ApiResponse>): Promise<ApiResponse> {
  const unlock = await locks.take(`post ${post.admin} ${post.key}`)
  try {
    const earlier = await transact(db, tx => claim(tx, post))
    if (earlier) return earlier
    const reply = await run().catch(async error => {
      if (error instanceof Refusal) await transact(db, tx => freeKey(tx, rowOf(post)))
      throw error
    })
    await transact(db, tx => keepReply(tx, post, reply))
    return reply
  } finally {
    unlock()
  }
}
