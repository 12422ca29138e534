// What members tell their store, and stores whoever runs the service.
import type { MemberFeedback } from '@velmora/contract/home'
import type { Id, PagedList } from '@velmora/contract/wire'
import { and, desc, eq, type SQL } from 'drizzle-orm'
import { shownMobile } from '../members/record'
import { users } from '../members/schema'
import { timeText } from '../platform/dates'
import { refuse, unknown, type Shop } from '../platform/shop'
import { app_suggestion, suggestion } from './schema'

const open = 1
const settled = 2

const mine = ({ store }: Shop, status?: number) => and(eq(suggestion.store_id, store), status ? eq(suggestion.status, status) : undefined)

export const openFeedback = (shop: Shop) => shop.tx.$count(suggestion, mine(shop, open))

async function messages({ tx }: Shop, of: SQL | undefined, { page, limit }: { page: number; limit: number }): Promise<MemberFeedback[]> {
  const rows = await tx
    .select({ row: suggestion, user: { avatar: users.avatar, name: users.name, mobile: users.mobile } })
    .from(suggestion)
    .innerJoin(users, eq(users.id, suggestion.users_id))
    .where(of)
    .orderBy(desc(suggestion.id))
    .limit(limit)
    .offset((page - 1) * limit)
  return rows.map(({ row: { id, status, content, remark, img, created_at }, user }) => ({ id, status, user, created_at: timeText(created_at), content, remark, img }))
}

export async function feedbackList(shop: Shop, { status, ...page }: { status: number; page: number; limit: number }): Promise<PagedList<MemberFeedback>> {
  const list = await messages(shop, mine(shop, status), page)
  return {
    list: list.map(row => ({ ...row, user: { ...row.user, mobile: shownMobile(shop, row.user.mobile) } })),
    total: await shop.tx.$count(suggestion, mine(shop, status)),
    current_page: page.page,
  }
}

/** Whoever answers a member may call him. */
export async function feedback(shop: Shop, { id }: { id: Id }): Promise<{ info: MemberFeedback }> {
  const [info] = await messages(shop, and(mine(shop), eq(suggestion.id, id)), { page: 1, limit: 1 })
  return { info: info ?? refuse(unknown) }
}

export async function settleFeedback(shop: Shop, { id, remark = '' }: { id: Id; remark?: string }) {
  const done = await shop.tx.update(suggestion).set({ status: settled, remark }).where(and(mine(shop), eq(suggestion.id, id))).returning({ id: suggestion.id })
  if (!done.length) refuse(unknown)
  return null
}

export async function tellService({ tx, store: store_id, admin }: Shop, sent: { content: string; img: string }) {
  await tx.insert(app_suggestion).values({ ...sent, store_id, admin_id: admin.id })
  return null
}
