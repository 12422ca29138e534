// What the staff notes about a member.
import type { FollowUpCalls, FollowUpRecord } from '@velmora/contract/members/follow-ups'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq } from 'drizzle-orm'
import { z } from 'zod'
import { timeText } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { id, optionalId, text } from '../../platform/input'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { isOpenTo } from '../ledger'
import { readMember } from '../profile/record'
import { users_track } from '../schema'

const asRecord = ({ id, content, images, created_at }: typeof users_track.$inferSelect): FollowUpRecord => ({
  id,
  content,
  images_arr: images,
  created_at: timeText(created_at),
})

const visibleFollowUp = (shop: Shop, id: Id) => and(eq(users_track.id, id), isOpenTo(shop, users_track))

async function followUpsOf(shop: Shop, { users_id }: { users_id: Id }): Promise<{ all: FollowUpRecord[] }> {
  await readMember(shop, users_id)
  const rows = await shop.tx.select().from(users_track).where(eq(users_track.users_id, users_id)).orderBy(desc(users_track.id))
  return { all: rows.map(asRecord) }
}

async function followUp(shop: Shop, { id }: { id: Id }): Promise<FollowUpRecord> {
  const [row] = await shop.tx.select().from(users_track).where(visibleFollowUp(shop, id))
  return row ? asRecord(row) : refuse(notFound)
}

export async function saveFollowUp(shop: Shop, sent: { users_id: Id; id?: Id | null; content?: string; images?: string }): Promise<null> {
  const { tx, store, admin, now } = shop
  const { users_id, id, content = '' } = sent
  const images = (sent.images ?? '').split(',').filter(Boolean)
  if (!content && !images.length) refuse('请输入跟进记录/添加图片')
  await readMember(shop, users_id)
  if (!id) {
    await tx.insert(users_track).values({ store_id: store, users_id, admin_id: admin.id, content, images, created_at: now() })
    return null
  }
  const saved = await tx
    .update(users_track)
    .set({ content, images })
    .where(and(visibleFollowUp(shop, id), eq(users_track.users_id, users_id)))
    .returning()
  return saved.length ? null : refuse(notFound)
}

async function deleteFollowUp(shop: Shop, { id }: { id: Id }): Promise<null> {
  const gone = await shop.tx.delete(users_track).where(visibleFollowUp(shop, id)).returning({ id: users_track.id })
  return gone.length ? null : refuse(notFound)
}

export default calls<FollowUpCalls>({
  '/users/track/all': { input: z.object({ users_id: id }), run: followUpsOf },
  '/users/track/info': { input: z.object({ id }), run: followUp },
  '/users/track/post': {
    writes: true,
    anybody: 'everybody at the counter may',
    input: z.object({ users_id: id, id: optionalId.optional(), content: text(5000).optional(), images: text(20_000).optional() }),
    run: saveFollowUp,
  },
  '/users/track/del': { writes: true, anybody: 'everybody at the counter may', input: z.object({ id }), run: deleteFollowUp },
})
