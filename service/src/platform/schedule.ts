// Whatever happens by the clock, run by one of the services that share a database.
import { hour } from '@velmora/contract/time'
import { and, eq, gt, isNull, lt, lte, or } from 'drizzle-orm'
import { transact, type Database } from './database/database'
import type { Service } from './http/http'
import { logError } from './log'
import { inStore } from './open-shop'
import { schedule, store } from './schema'
import type { Shop } from './shop'

export interface Job {
  name: string
  /** "day": soon after midnight; "morning": once people are up, for what they are told. */
  every: 'minute' | 'day' | 'morning'
  run(service: Service): Promise<void>
}

/** Does the same for every store. What fails in one leaves the others alone, and is tried again: so run does nothing twice. */
export const inEveryStore = (name: string, run: (shop: Shop) => Promise<unknown>, every: Job['every'] = 'day'): Job => ({
  name,
  every,
  async run(service) {
    const stores = await service.db.select({ id: store.id }).from(store).where(isNull(store.deleted_at)).orderBy(store.id)
    let failed = 0
    for (const { id } of stores)
      await inStore(service, id, name, run).catch(error => {
        failed++
        logError(`${name} of store ${id}`, error)
      })
    if (failed) throw new Error(`tried again for ${failed} stores`)
  },
})

/** Runs what is due; answers the names. */
export async function runJobs(service: Service, jobs: Job[]): Promise<string[]> {
  const ran = []
  for (const job of jobs) {
    const now = service.now()
    if (!(await takeTurn(service.db, job.name, now, dueSince(job, now)))) continue
    ran.push(job.name)
    const retry_at = await job.run(service).then(
      () => null,
      error => {
        logError(job.name, error)
        return new Date(now.getTime() + hour)
      },
    )
    await service.db.update(schedule).set({ retry_at }).where(eq(schedule.name, job.name))
  }
  return ran
}

/** A job is due unless it has run since. */
function dueSince({ every }: Job, now: Date): Date {
  if (every === 'minute') return new Date(now.getTime() - 59_000)
  const start = new Date(now)
  start.setHours(every === 'morning' ? 9 : 0, 0, 0, 0)
  if (start > now) start.setDate(start.getDate() - 1)
  return start
}

/** Whether it is this service that runs the job now. */
function takeTurn(db: Database, name: string, now: Date, due: Date): Promise<boolean> {
  // Should this service end before the job does, another one takes it up.
  const retry_at = new Date(now.getTime() + 6 * hour)
  return transact(db, async tx => {
    const fresh = await tx.insert(schedule).values({ name, ran_at: now, retry_at }).onConflictDoNothing().returning()
    if (fresh.length) return true
    // A clock that was ahead, as after a power cut, holds nothing up until then.
    const ahead = gt(schedule.ran_at, new Date(now.getTime() + hour))
    const dueAgain = or(lt(schedule.ran_at, due), lte(schedule.retry_at, now), ahead)
    const taken = await tx
      .update(schedule)
      .set({ ran_at: now, retry_at })
      .where(and(eq(schedule.name, name), dueAgain))
      .returning()
    return taken.length > 0
  })
}

/** Those of every minute wait for nobody: a provider that gives no answer holds up what he is asked about, and no more. */
export function startSchedule(service: Service, jobs: Job[]): () => void {
  const queues = [jobs.filter(({ every }) => every !== 'minute'), ...jobs.filter(({ every }) => every === 'minute').map(job => [job])]
  const running = new Set<Job[]>()
  const start = async (queue: Job[]) => {
    if (running.has(queue)) return
    running.add(queue)
    await runJobs(service, queue).catch(error => logError('schedule', error))
    running.delete(queue)
  }
  const timer = setInterval(() => queues.forEach(start), 15_000)
  return () => clearInterval(timer)
}
