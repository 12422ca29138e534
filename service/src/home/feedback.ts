// What members tell their store, and stores whoever runs the service.
import type { MemberFeedback } from '@velmora/contract/home'
import type { Id, PagedList } from '@velmora/contract/wire'
import { and, desc, eq } from 'drizzle-orm'
import { users } from '../members/schema'
import { pageOf, timeText } from '../platform/lists'
import { refuse, unknown, type Shop } from '../platform/shop'
import { app_suggestion, suggestion } from './schema'

const open = 1
const settled = 2

const mine = ({ store }: Shop, status?: number) => and(eq(suggestion.store_id, store), status ? eq(suggestion.status, status) : undefined)

export const openFeedback = (shop: Shop) => shop.tx.$count(suggestion, mine(shop, open))

const rows = ({ tx }: Shop) =>
  tx
    .select({
      id: suggestion.id,
      status: suggestion.status,
      user: { avatar: users.avatar, name: users.name, mobile: users.mobile },
      created_at: timeText(suggestion.created_at),
      content: suggestion.content,
      remark: suggestion.remark,
      img: suggestion.img,
    })
    .from(suggestion)
    .innerJoin(users, eq(users.id, suggestion.users_id))
    .$dynamic()

export const feedbackList = (shop: Shop, { status, ...page }: { status: number; page: number; limit: number }): Promise<PagedList<MemberFeedback>> =>
  pageOf(rows(shop).where(mine(shop, status)), shop.tx.$count(suggestion, mine(shop, status)), [desc(suggestion.id)], page)

export async function feedback(shop: Shop, { id }: { id: Id }): Promise<{ info: MemberFeedback }> {
  const [info] = await rows(shop).where(and(mine(shop), eq(suggestion.id, id)))
  return { info: info ?? refuse(unknown) }
}

export async function settleFeedback(shop: Shop, { id, remark }: { id: Id; remark: string }) {
  const done = await shop.tx.update(suggestion).set({ status: settled, remark }).where(and(mine(shop), eq(suggestion.id, id))).returning({ id: suggestion.id })
  if (!done.length) refuse(unknown)
  return null
}

export async function tellService({ tx, store: store_id, admin }: Shop, sent: { content: string; img: string }) {
  await tx.insert(app_suggestion).values({ ...sent, store_id, admin_id: admin.id })
  return null
}
