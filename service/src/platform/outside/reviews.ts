// What others decide: whether a store's money is paid out, its own account opened, its phone credit delivered.
// Their word comes as a notice, late or twice, or not at all, and then it is asked for.
import type { Id } from '@velmora/contract/wire'
import { and, asc, eq, isNull } from 'drizzle-orm'
import { transactThen } from '../database/database'
import type { Service } from '../http/http'
import { logError } from '../log'
import { inStore, openShop } from '../open-shop'
import type { Job } from '../schedule'
import type { Shop } from '../shop'
import type { Outside, SmsTerms, Verdict } from './index'
import { review } from './schema'

/** Hears of every change: that it has been taken up ("waiting"), too. */
type Decide = (shop: Shop, source_id: Id, verdict: Verdict) => Promise<unknown>

type Asking = Pick<Shop, 'tx' | 'store' | 'now' | 'after' | 'outside'>

/** What is to be read before: each line under its name, a picture as its address. */
type Papers = (shop: Shop, source_id: Id) => Promise<Record<string, string>>

/** What has to be done before it may be approved, as long as it is not. */
type Undone = (outside: Outside, store: Id) => Promise<string | undefined>

const deciders = new Map<string, { decide: Decide; papers?: Papers; undone?: Undone }>()

const referenceOf = (id: Id) => `review-${id}`
const idOf = (reference: string) => Number(reference.replace('review-', '')) || 0

/**
 * Lets others decide on something.
 *
 *   const reviewPayout = decidedOutside('提现', (books, id, { status, reason }) => endWithdrawal(…))
 *   await reviewPayout(shop, id, '￥300.00 到工商银行 …')   // in the transaction that asks for it
 */
export function decidedOutside(kind: string, decide: Decide, papers?: Papers, undone?: Undone) {
  deciders.set(kind, { decide, papers, undone })
  return async ({ tx, store, now, after, outside }: Asking, source_id: Id, text: string, sms?: SmsTerms) => {
    // A verdict on what it said before is none on this.
    const former = await tx
      .update(review)
      .set({ done_at: now() })
      .where(and(eq(review.kind, kind), eq(review.source_id, source_id), isNull(review.done_at)))
      .returning({ id: review.id })
    for (const { id } of former) after(() => outside.review.withdraw(referenceOf(id)))
    await tx.insert(review).values({ store_id: store, kind, source_id, text, sms, created_at: now() })
  }
}

export const hasPapers = (kind: string) => !!deciders.get(kind)?.papers

const find = async ({ db }: Service, reference: string) =>
  (
    await db
      .select()
      .from(review)
      .where(eq(review.id, idOf(reference)))
  )[0]

export async function undoneFor(service: Service, reference: string): Promise<string | undefined> {
  const found = await find(service, reference)
  return found && deciders.get(found.kind)?.undone?.(service.outside, found.store_id)
}

export async function papersOf(service: Service, reference: string): Promise<Record<string, string>> {
  const found = await find(service, reference)
  const papers = found && deciders.get(found.kind)?.papers
  return papers ? inStore(service, found.store_id, 'papers', shop => papers(shop, found.source_id)) : {}
}

/** A notice says only that something has happened: what, its sender is asked. */
export async function noticeReview(service: Service, reference: string) {
  const id = idOf(reference)
  if (id) await bookVerdict(service, id)
}

async function bookVerdict(service: Service, id: Id) {
  const { db, outside, now } = service
  const verdict = await outside.review.verdict(referenceOf(id))
  await transactThen(db, 'a review', async (tx, after) => {
    const [row] = await tx.select().from(review).where(eq(review.id, id)).for('no key update')
    if (!row || row.done_at || row.status === verdict.status) return
    const { store_id, kind, source_id } = row
    const decided = verdict.status === 'approved' || verdict.status === 'refused'
    await tx
      .update(review)
      .set({ status: verdict.status, done_at: decided ? now() : null })
      .where(eq(review.id, id))
    await deciders.get(kind)!.decide(openShop(service, store_id, tx, after), source_id, verdict)
  })
}

/** Hands over what is new, and asks for what no notice told. */
export const followReviews: Job = {
  name: 'reviews',
  every: 'minute',
  async run(service) {
    const open = await service.db.select().from(review).where(isNull(review.done_at)).orderBy(asc(review.id))
    for (const { id, status, kind, text, sms } of open) {
      try {
        if (status === 'new') await service.outside.review.submit(referenceOf(id), kind, text, sms ?? undefined)
        await bookVerdict(service, id)
      } catch (error) {
        logError(`review ${id}`, error)
      }
    }
  },
}
