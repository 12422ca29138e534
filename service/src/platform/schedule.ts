// Whatever happens by the clock, run by one of the services that share a database.
import { and, eq, lt } from 'drizzle-orm'
import { transact, type Database } from './database'
import type { Service } from './http'
import { logError } from './log'
import { schedule } from './schema'

export interface Job {
  name: string
  /** "day": soon after midnight. */
  every: 'minute' | 'day'
  run(service: Service): Promise<void>
}

/** Runs what is due; answers the names. */
export async function runJobs(service: Service, jobs: Job[]): Promise<string[]> {
  const ran = []
  for (const job of jobs) {
    const now = service.now()
    const due = new Date(now)
    if (job.every === 'day') due.setHours(0, 0, 0, 0)
    else due.setTime(now.getTime() - 59_000)
    if (!(await take(service.db, job.name, now, due))) continue
    ran.push(job.name)
    await job.run(service).catch(async error => {
      logError(job.name, error)
      // It is tried again at the next round.
      await service.db.delete(schedule).where(eq(schedule.name, job.name))
    })
  }
  return ran
}

/** Whether it is this service that runs the job now. */
function take(db: Database, name: string, now: Date, due: Date): Promise<boolean> {
  return transact(db, async tx => {
    const fresh = await tx.insert(schedule).values({ name, ran_at: now }).onConflictDoNothing().returning()
    if (fresh.length) return true
    const taken = await tx.update(schedule).set({ ran_at: now }).where(and(eq(schedule.name, name), lt(schedule.ran_at, due))).returning()
    return taken.length > 0
  })
}

export function startSchedule(service: Service, jobs: Job[]): () => void {
  let running = false
  const timer = setInterval(async () => {
    if (running) return
    running = true
    await runJobs(service, jobs).catch(error => logError('schedule', error))
    running = false
  }, 15_000)
  return () => clearInterval(timer)
}
