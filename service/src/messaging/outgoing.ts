// Whatever goes to a member's phone waits here and is sent in the background: no till waits for a provider, or for another till.
import { MassSmsStatus } from '@velmora/contract/messaging/batches'
import { piecesOf } from '@velmora/contract/messaging/credit'
import { day, minute } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, asc, eq, getTableColumns, inArray, isNull, notBetween, or, sql } from 'drizzle-orm'
import { transact, type Tx } from '../platform/database/database'
import { addRows } from '../platform/database/prepared'
import { idsOf } from '../platform/database/rows'
import type { Service } from '../platform/http/http'
import { logError } from '../platform/log'
import { withOptOut, type FilledText, type Template } from '../platform/outside/texts'
import type { Job } from '../platform/schedule'
import { isUndeliverable, Refusal, type Shop } from '../platform/shop'
import { addCredit, lockCredit, noteUnsent, spendCredit } from './credit'
import { mailing, outgoing } from './schema'

/** Nothing else takes an SMS. */
export const isMobile = /^1[0-9]{10}$/

type Books = Pick<Shop, 'tx' | 'store' | 'now' | 'outside'>

interface Letter extends Pick<FilledText, 'text'> {
  /** His phone number, or his `openid`: whoever has none gets nothing. */
  to: string
  /** Which of our texts it is; else the number under which the store's own has been approved. */
  template?: Template
  approved?: string
}

interface About {
  kind: 'sms' | 'wechat'
  /** What the store reads in its log of SMS. */
  about: string
  /** Later nobody wants to read it: a day unless given. */
  until?: Date
}

/** What a store writes itself goes out to advertise. */
const wholeText = ({ text, template }: { text: string; template?: Template | null }) => (template ? text : withOptOut(text))

/** How many SMS a whole text counts for, under the service's own signature in its brackets. */
export const piecesOfSms = ({ outside }: Pick<Shop, 'outside'>, text: string) => piecesOf(outside.signature.length + 2 + text.length)

/**
 * Takes down a text for each of these members. The store pays for an SMS when it goes out; where its credit is short, it does not.
 *
 *   await writeTo(shop, { kind: 'sms', about: '消费通知' }, [{ to: mobile, ...filledText('purchase', { … }) }])
 */
export async function writeTo(books: Books, { kind, about, until }: About, letters: Letter[]) {
  const { tx, store, now } = books
  const created_at = now()
  const sharedColumns = { store_id: store, kind, about, created_at, until: until ?? new Date(created_at.getTime() + day) }
  const pieces = (letter: Letter) => (kind === 'sms' ? piecesOfSms(books, wholeText(letter)) : 0)
  const reached = ({ to }: Letter) => (kind === 'sms' ? isMobile.test(to) : to)
  const rows = letters.filter(reached).map(letter => ({ ...letter, ...sharedColumns, pieces: pieces(letter) }))
  await addRows(tx, outgoing, rows)
}

/** How many are sent together, and how many in a minute. */
const batchSize = 50
const pace = 3000
/** Whoever was sending them has been cut off: then others take over. */
const cutOff = 10 * minute

type Waiting = typeof outgoing.$inferSelect

type Next = Waiting & { mailing: Pick<typeof mailing.$inferSelect, 'title' | 'content' | 'signature' | 'template' | 'approved'> | null }

/** One that no provider takes is tried again until then, a mass message for a day. */
const isOver = ({ until, taken_at, created_at }: Waiting, now: Date) =>
  until ? until <= now : taken_at && created_at.getTime() <= now.getTime() - day

/** Takes the next ones, and pays for them. Those that cannot be paid, or come too late, are never sent. */
async function takeNext(tx: Tx, now: Date) {
  // Or the clock was ahead then.
  const away = (by: number) => new Date(now.getTime() + by)
  const notTaken = or(isNull(outgoing.taken_at), notBetween(outgoing.taken_at, away(-cutOff), away(cutOff)))
  const ready = or(isNull(outgoing.mailing_id), eq(mailing.status, MassSmsStatus.approved))
  const { title, content, signature, template, approved } = mailing
  const found = await tx
    .select({ ...getTableColumns(outgoing), mailing: { title, content, signature, template, approved } })
    .from(outgoing)
    .leftJoin(mailing, eq(mailing.id, outgoing.mailing_id))
    .where(and(isNull(outgoing.done_at), notTaken, ready))
    .orderBy(asc(outgoing.place), asc(outgoing.id))
    .limit(batchSize)
    .for('no key update', { of: outgoing, skipLocked: true })
  const late = found.filter(row => isOver(row, now))
  await giveUp(tx, now, late)
  const inTime = found.filter(row => !late.includes(row))
  const short = await payFor(
    tx,
    now,
    inTime.filter(({ paid, pieces }) => !paid && pieces),
  )
  await giveUp(tx, now, short, noCredit)
  const next = inTime.filter(row => !short.includes(row))
  if (next.length)
    await tx
      .update(outgoing)
      .set({ taken_at: now, paid: 1 })
      .where(inArray(outgoing.id, idsOf(next)))
  return { next, found: found.length }
}

/** Each store pays for as many as it can; answers the others. */
async function payFor<Row extends Waiting>(tx: Tx, now: Date, rows: Row[]): Promise<Row[]> {
  const short: Row[] = []
  for (const store of [...new Set(rows.map(({ store_id }) => store_id))].sort((a, b) => a - b)) {
    const books = { tx, store, now: () => now }
    let left = await lockCredit(books)
    const spent = new Map<string, number>()
    for (const row of rows.filter(({ store_id }) => store_id === store)) {
      const { about, pieces } = row
      if (pieces > left) short.push(row)
      else {
        left -= pieces
        spent.set(about, (spent.get(about) ?? 0) + pieces)
      }
    }
    for (const [about, pieces] of spent) await spendCredit(books, pieces, about)
  }
  return short
}

export const noCredit = '短信余量不足'
export const unsent = (about: string, why: string) => `${about}未发送：${why}`

/** What nobody gets: stores read why, and have back what they have paid for it; its mailing counts it no more. */
async function giveUp(tx: Tx, now: Date, rows: { id: Id }[], why = '') {
  if (!rows.length) return
  const lost = await tx
    .delete(outgoing)
    .where(inArray(outgoing.id, idsOf(rows)))
    .returning()
  for (const id of new Set(lost.flatMap(({ mailing_id }) => mailing_id ?? []))) {
    const lostOfMailing = lost.filter(row => row.mailing_id === id)
    const pieces = lostOfMailing.reduce((sum, row) => sum + row.pieces, 0)
    await tx
      .update(mailing)
      .set({ number: sql`${mailing.number} - ${lostOfMailing.length}::int`, pieces: sql`${mailing.pieces} - ${pieces}::int` })
      .where(eq(mailing.id, id))
  }
  const sms = lost.filter(({ pieces }) => pieces)
  for (const store of new Set(sms.map(({ store_id }) => store_id))) {
    const books = { tx, store, now: () => now }
    const back = new Map<string, number>()
    for (const row of sms.filter(({ store_id }) => store_id === store)) {
      const remarks = unsent(row.about, why || row.refusal || (row.taken_at ? '短信平台未受理，请联系客服' : '已过发送时间'))
      back.set(remarks, (back.get(remarks) ?? 0) + row.paid * row.pieces)
    }
    for (const [remarks, number] of back) await (number ? addCredit(books, number, remarks) : noteUnsent(books, remarks))
  }
}

/** A mailing keeps the names of those whom it went to; nobody asks for anything else again. */
async function finish(tx: Pick<Tx, 'update' | 'delete'>, now: Date, rows: Waiting[]) {
  const ofMailing = (mailed: boolean) => inArray(outgoing.id, idsOf(rows.filter(({ mailing_id }) => !!mailing_id === mailed)))
  if (!rows.length) return
  await tx.update(outgoing).set({ done_at: now }).where(ofMailing(true))
  await tx.delete(outgoing).where(ofMailing(false))
}

/** "lost": it will never get there. */
async function send({ db, outside }: Service, row: Next): Promise<'sent' | 'waits' | 'lost'> {
  const { id, kind, to, mailing, taken_at } = row
  const template = (mailing ?? row).template ?? undefined
  const written = mailing ? [mailing.title, mailing.content].filter(Boolean).join('\n') : row.text
  const text = kind === 'sms' ? wholeText({ text: written, template }) : written
  try {
    const { approved } = mailing ?? row
    await outside.send({
      kind,
      to,
      text,
      template,
      signature: mailing?.signature || undefined,
      approved: approved || undefined,
      reference: `message-${id}`,
      tried: taken_at ?? undefined,
    })
    return 'sent'
  } catch (error) {
    // Without its number: a thousand that fail for one reason are one fault.
    logError(`${kind} messages`, error)
    if (error instanceof Refusal) await db.update(outgoing).set({ refusal: error.message }).where(eq(outgoing.id, id))
    return isUndeliverable(error) ? 'lost' : 'waits'
  }
}

export const sendMessages: Job = {
  name: 'messages',
  every: 'minute',
  async run(service) {
    const { db, now } = service
    for (let sent = 0; sent < pace; sent += batchSize) {
      const { next, found } = await transact(db, tx => takeNext(tx, now()))
      const outcomes = await Promise.all(next.map(row => send(service, row)))
      const rowsWith = (outcome: string) => next.filter((_, place) => outcomes[place] === outcome)
      await finish(db, now(), rowsWith('sent'))
      await transact(db, tx => giveUp(tx, now(), rowsWith('lost')))
      if (found < batchSize) return
    }
  },
}
