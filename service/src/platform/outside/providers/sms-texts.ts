// What stores write themselves is approved by the SMS provider; on all else whoever runs the service decides.
import { eq } from 'drizzle-orm'
import type { Database } from '../../database/database'
import { Refusal } from '../../shop'
import { desk } from '../desk'
import type { Outside } from '../index'
import { sandbox_review } from '../schema'
import type { sms } from './sms'

export function reviews(db: Database, provider: () => Promise<ReturnType<typeof sms>>): Outside['review'] {
  const { review } = desk(db)
  return {
    ...review,
    async submit(id, kind, text, terms) {
      if (!terms) return review.submit(id, kind, text)
      const handedIn = await provider()
        .then(async ({ handIn }) => ({ status: 'waiting' as const, granted: await handIn(id, text, terms) }))
        .catch(error => {
          if (!(error instanceof Refusal)) throw error
          return { status: 'refused' as const, reason: error.message }
        })
      await db
        .insert(sandbox_review)
        .values({ id, kind, text, ...handedIn })
        .onConflictDoNothing()
    },
    async verdict(id) {
      const known = await review.verdict(id)
      if (known.status !== 'waiting' || !known.granted) return known
      const outcome = await (await provider()).verdict(known.granted)
      if (outcome.status !== 'waiting') await db.update(sandbox_review).set(outcome).where(eq(sandbox_review.id, id))
      return { ...known, ...outcome }
    },
  }
}
