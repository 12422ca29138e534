// What a store writes to all members at once, or to those whom it chose: SMS, or notices to their WeChat.
import { MassSmsStatus, type MassSendType } from '@velmora/contract/messaging/batches'
import { charactersOf, piecesOf, type Announced } from '@velmora/contract/messaging/credit'
import type { Flag, Id, PageQuery } from '@velmora/contract/wire'
import { and, asc, eq, getTableColumns, inArray, isNull, ne, sql, type SQL } from 'drizzle-orm'
import { shownMobile } from '../members/profile/record'
import { users } from '../members/schema'
import { pageOf } from '../platform/database/lists'
import { makerColumns } from '../platform/database/rows'
import { visible } from '../platform/database/visible'
import { chosenIds } from '../platform/input'
import { decidedOutside } from '../platform/outside/reviews'
import type { FilledText, Template } from '../platform/outside/texts'
import { admin } from '../platform/schema'
import { notFound, refuse, type Shop } from '../platform/shop'
import { addCredit, noteUnsent, spendCredit } from './credit'
import { isMobile, noCredit, piecesOfSms, unsent } from './outgoing'
import { mailing, outgoing } from './schema'

/** Those who were chosen, joined by ",". */
export const chosenMembers = (joined: string): Id[] => chosenIds.parse(joined.split(',').filter(Boolean))

interface Mail {
  kind: 'sms' | 'wechat'
  type: MassSendType
  users_ids: Id[]
  title?: string
  content: string
  signature?: string
  template?: Template
  /** "reviewing": an SMS that the store wrote itself. */
  status?: MassSmsStatus
}

const reviewText = decidedOutside('短信群发', async (shop, id, { status, reason, granted }) => {
  const { tx, now } = shop
  const [found] = await tx.select({ pieces: mailing.pieces }).from(mailing).where(eq(mailing.id, id))
  const decide = (decided: Partial<typeof mailing.$inferInsert>) => tx.update(mailing).set(decided).where(eq(mailing.id, id))
  if (!found) return
  if (status === 'approved') {
    await decide({ status: MassSmsStatus.approved, approved: granted, created_at: now() })
    // However long that took, each has its day to go out.
    await tx.update(outgoing).set({ created_at: now() }).where(eq(outgoing.mailing_id, id))
  }
  if (status === 'refused') {
    await decide({ status: MassSmsStatus.refused, reason, number: 0, pieces: 0 })
    await tx.delete(outgoing).where(eq(outgoing.mailing_id, id))
    await addCredit(shop, found.pieces, `短信群发未通过审核，已退回${reason && `：${reason}`}`)
  }
})

/** Sends it once to each phone number, or to each WeChat, that is known of them. SMS are paid at once, all or none. Answers how many get it. */
export async function mail(shop: Shop, sent: Mail, about = '', condition = sql`true`): Promise<number | 'short'> {
  const { tx, store } = shop
  const created_at = shop.now()
  const [made] = await tx
    .insert(mailing)
    .values({ ...sent, store_id: store, admin_id: shop.admin.id, created_at })
    .returning({ id: mailing.id })
  const { id } = made!
  const sms = sent.kind === 'sms'
  const pieces = () => (sent.template ? piecesOfSms(shop, sent.content) : piecesOf(charactersOf(sent.signature ?? '', sent.content)))
  const each = sms ? pieces() : 0
  const to = sms ? users.mobile : users.openid
  const chosen = sent.type === 2 ? sql`${users.id} = any(${sql.param(sent.users_ids)}::bigint[])` : undefined
  const who = and(
    inArray(users.store_id, await visible(shop, 'users')),
    isNull(users.deleted_at),
    sms ? sql`${to} ~ ${isMobile.source}` : ne(to, ''),
    chosen,
    condition,
  )
  const { rowCount } = await tx.execute(sql`
    insert into ${outgoing} (store_id, kind, about, mailing_id, users_id, "to", pieces, paid, place, created_at)
    select ${store}, ${sent.kind}, ${about}, ${id}, id, "to", ${each}, 1, row_number() over (order by id), ${created_at.toISOString()}::timestamptz
    from (select distinct on (${to}) ${users.id}, ${to} as "to" from ${users} where ${who} order by ${to}, ${users.id}) as found`)
  const number = rowCount ?? 0
  const paid = await spendCredit(shop, number * each, about)
  if (number && paid) {
    await tx
      .update(mailing)
      .set({ number, pieces: number * each })
      .where(eq(mailing.id, id))
    if (number && sent.status === MassSmsStatus.reviewing)
      await reviewText(shop, id, sent.content, { signature: sent.signature!, promotes: true, remark: '发送给本店会员' })
    return number
  }
  await tx.delete(outgoing).where(eq(outgoing.mailing_id, id))
  await tx.delete(mailing).where(eq(mailing.id, id))
  return paid ? 0 : 'short'
}

/** What the user reads once it has been saved. */
export const announced =
  (done: string) =>
  ({ sms }: Announced) =>
    sms ? done : `${done}，短信余量不足，未发送短信`

/**
 * Tells members of something by one SMS each, in one of our texts: all, or those for whom `condition` holds. Answers 0 where the credit is too
 * short for that; then nobody is told.
 */
export async function announce(shop: Shop, about: string, { text, template }: FilledText, condition?: SQL): Promise<Flag> {
  const number = await mail(shop, { kind: 'sms', type: 1, users_ids: [], content: text, template }, about, condition)
  if (number !== 'short') return 1
  await noteUnsent(shop, unsent(about, noCredit))
  return 0
}

export function mailingsOf(shop: Shop, kind: Mail['kind'], page: PageQuery) {
  const rows = shop.tx
    .select({ ...getTableColumns(mailing), admin: makerColumns })
    .from(mailing)
    .leftJoin(admin, eq(admin.id, mailing.admin_id))
  return pageOf(shop, mailing, and(eq(mailing.store_id, shop.store), eq(mailing.kind, kind)), page, { rows })
}

/** To whom one of them went. */
export async function recipients(shop: Shop, { id, ...page }: PageQuery & { id: Id }) {
  const { tx, store } = shop
  if (!(await tx.$count(mailing, and(eq(mailing.id, id), eq(mailing.store_id, store))))) refuse(notFound)
  const rows = tx
    .select({ id: outgoing.id, name: users.name, to: outgoing.to, mobile: users.mobile })
    .from(outgoing)
    .innerJoin(users, eq(users.id, outgoing.users_id))
  const { list, ...paging } = await pageOf(shop, outgoing, eq(outgoing.mailing_id, id), page, { rows, order: [asc(outgoing.id)] })
  return {
    ...paging,
    list: list.map(({ to, mobile, ...row }) => ({ ...row, to: shownMobile(shop, to), mobile: shownMobile(shop, mobile) })),
  }
}
