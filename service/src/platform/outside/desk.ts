// What whoever runs the service decides, on its own page: what stores ask for, and where they open an account of their own.
import { eq } from 'drizzle-orm'
import type { Database } from '../database/database'
import type { Outside } from './index'
import { merchants } from './sandbox-merchants'
import { sandbox_review } from './schema'

export const desk = (db: Database): Pick<Outside, 'review' | 'merchants'> => ({
  review: {
    async submit(id, kind, text) {
      await db.insert(sandbox_review).values({ id, kind, text, status: 'waiting' }).onConflictDoNothing()
    },
    async verdict(id) {
      const [found] = await db.select().from(sandbox_review).where(eq(sandbox_review.id, id))
      const { status = 'refused', reason = '', granted = '', token } = found ?? {}
      return { status, reason, granted, link: token ? `/sandbox/contract/${token}` : '' }
    },
    async withdraw(id) {
      await db.delete(sandbox_review).where(eq(sandbox_review.id, id))
    },
  },
  merchants,
})
