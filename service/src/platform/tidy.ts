import { day } from '@velmora/contract/time'
import { lt } from 'drizzle-orm'
import type { Job } from './schedule'
import { attempts, request_keys, session } from './schema'

/** Removes rows that nothing needs any more. */
export const tidy: Job = {
  name: 'tidy',
  every: 'day',
  async run({ db, now }) {
    const monthAgo = new Date(now().getTime() - 30 * day)
    await db.delete(request_keys).where(lt(request_keys.created_at, monthAgo))
    await db.delete(session).where(lt(session.seen_at, monthAgo))
    await db.delete(attempts).where(lt(attempts.until, now()))
  },
}
