// What members tell their store.
import type { MemberFeedback, MemberFeedbackCalls } from '@velmora/contract/members/feedback'
import type { Id, PagedList } from '@velmora/contract/wire'
import { and, eq, isNull } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../../platform/database/lists'
import { timeText } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { count, id, page, text } from '../../platform/input'
import { act } from '../../platform/outside/acts'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { shownMobile } from '../profile/record'
import { suggestion, users } from '../schema'

const open = 1
const settled = 2

const ofStore = ({ store }: Shop, status?: number) =>
  and(eq(suggestion.store_id, store), status ? eq(suggestion.status, status) : undefined)

export const openFeedback = (shop: Shop) => shop.tx.$count(suggestion, ofStore(shop, open))

const selectFeedback = ({ tx }: Shop) =>
  tx
    .select({ row: suggestion, user: { avatar: users.avatar, name: users.name, mobile: users.mobile } })
    .from(suggestion)
    .innerJoin(users, eq(users.id, suggestion.users_id))

function asRecord({ row, user }: Awaited<ReturnType<typeof selectFeedback>>[number]): MemberFeedback {
  const { id, status, content, remark, img, created_at } = row
  return { id, status, user, created_at: timeText(created_at), content, remark, img }
}

async function feedbackList(
  shop: Shop,
  { status, ...page }: { status: number; page: number; limit: number },
): Promise<PagedList<MemberFeedback>> {
  const { list, ...paging } = await pageOf(shop, suggestion, ofStore(shop, status), page, { rows: selectFeedback(shop) })
  const withShownMobile = ({ user, ...row }: MemberFeedback) => ({ ...row, user: { ...user, mobile: shownMobile(shop, user.mobile) } })
  return { ...paging, list: list.map(row => withShownMobile(asRecord(row))) }
}

/** Whoever answers a member may call him. */
async function feedbackInfo(shop: Shop, { id }: { id: Id }): Promise<{ info: MemberFeedback }> {
  const [found] = await selectFeedback(shop).where(and(ofStore(shop), eq(suggestion.id, id)))
  return { info: asRecord(found ?? refuse(notFound)) }
}

export async function settleFeedback(shop: Shop, { id, remark = '' }: { id: Id; remark?: string }) {
  const done = await shop.tx
    .update(suggestion)
    .set({ status: settled, remark })
    .where(and(ofStore(shop), eq(suggestion.id, id)))
    .returning({ id: suggestion.id })
  if (!done.length) refuse(notFound)
  return null
}

/** Customers write it on pages of their own. */
async function tellStore({ tx, store, now }: Shop, { mobile, content }: { mobile: string; content: string }) {
  const [member] = await tx
    .select({ id: users.id })
    .from(users)
    .where(and(eq(users.store_id, store), eq(users.mobile, mobile), isNull(users.deleted_at)))
  if (!member) refuse(notFound)
  await tx.insert(suggestion).values({ store_id: store, users_id: member.id, content, created_at: now() })
}

export const writeFeedback = act({
  who: '会员',
  what: '提交反馈',
  fields: { mobile: '手机号', content: '内容' },
  input: z.object({ mobile: text(20, 1), content: text(2000, 1) }),
  run: tellStore,
})

export default calls<MemberFeedbackCalls>({
  '/users/suggestion': { right: 'memberFeedback', input: z.object({ status: count, ...page }), run: feedbackList },
  '/users/suggestion/info': { right: 'memberFeedback', input: z.object({ id }), run: feedbackInfo },
})
