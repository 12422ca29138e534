// Whether the service can work: its database answers and can be written, and there is room for more. Anybody may ask, so an answer holds
// for some seconds.
import { setTimeout as sleep } from 'node:timers/promises'
import { second } from '@velmora/contract/time'
import { sql } from 'drizzle-orm'
import type { FastifyInstance } from 'fastify'
import { transact } from '../database/database'
import { diskFault } from '../disk'
import { logError } from '../log'
import { schedule } from '../schema'
import type { Service } from './http'

const answerHolds = 5 * second
const longestWait = 3 * second

async function canWrite({ db, databaseDir }: Service): Promise<boolean> {
  const ran_at = new Date()
  await transact(db, async tx => {
    await tx.insert(schedule).values({ name: 'health', ran_at }).onConflictDoUpdate({ target: schedule.name, set: { ran_at } })
    // That row needs no new room; a sale does. What doesn't fit into so little memory, about 1 MB, the server lays on its disk for a moment.
    await tx.execute(sql`set local work_mem = '64kB'`)
    await tx.execute(sql`select count(*) from generate_series(1, 65536)`)
  })
  // With a database on another machine shops go on selling, even if the folder of the pictures gives no answer.
  if (!databaseDir) return true
  const fault = await diskFault(databaseDir)
  if (fault) logError('health', fault)
  return !fault
}

const isWell = (service: Service): Promise<boolean> =>
  Promise.race([canWrite(service).catch(error => (logError('health', error), false)), sleep(longestWait, false, { ref: false })])

export function healthRoute(http: FastifyInstance, service: Service) {
  let lastCheck = { at: -Infinity, ok: Promise.resolve(true) }
  http.get('/api/health', async (_, reply) => {
    if (performance.now() > lastCheck.at + answerHolds) lastCheck = { at: performance.now(), ok: isWell(service) }
    const ok = await lastCheck.ok
    return reply.code(ok ? 200 : 503).send({ ok })
  })
}
