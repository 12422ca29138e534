// What whoever runs the service decides, on its own page: what stores ask for, and where they open an account of their own.
import { and, eq, inArray, sql, type SQL } from 'drizzle-orm'
import type { Database } from '../database/database'
import type { Service } from '../http/http'
import type { Outside } from './index'
import { noticeReview } from './reviews'
import { merchants } from './sandbox-merchants'
import { sandbox_review } from './schema'

export const desk = (db: Database): Pick<Outside, 'review' | 'merchants'> => ({
  review: {
    async submit(id, kind, text) {
      await db.insert(sandbox_review).values({ id, kind, text, status: 'waiting' }).onConflictDoNothing()
    },
    async verdict(id) {
      const [found] = await db.select().from(sandbox_review).where(eq(sandbox_review.id, id))
      const { status = 'refused', reason = '', granted = '', link = '' } = found ?? {}
      return { status, reason, granted, link }
    },
    async withdraw(id) {
      await db.delete(sandbox_review).where(eq(sandbox_review.id, id))
    },
  },
  merchants,
})

/** What waits for us. Where the number of a provider stands beside it, it is for him to say. */
export const ours = sql`(${inArray(sandbox_review.status, ['waiting', 'unsigned'])} and ${sandbox_review.granted} = '')`

export async function judge(service: Service, condition: SQL, verdict: Partial<typeof sandbox_review.$inferInsert>) {
  const [changed] = await service.db.update(sandbox_review).set(verdict).where(and(condition, ours)).returning()
  if (changed) await noticeReview(service, changed.id)
  return changed
}
