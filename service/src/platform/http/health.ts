// Whether the service can work: its database answers, and can be written. Anybody may ask, so an answer holds for some seconds.
import { setTimeout as sleep } from 'node:timers/promises'
import { second } from '@velmora/contract/time'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../database/database'
import { schedule } from '../schema'

const answerHolds = 5 * second
const longestWait = 3 * second

async function canWrite(db: Database): Promise<boolean> {
  const ran_at = new Date()
  const writes = db
    .insert(schedule)
    .values({ name: 'health', ran_at })
    .onConflictDoUpdate({ target: schedule.name, set: { ran_at } })
    .then(
      () => true,
      () => false,
    )
  return Promise.race([writes, sleep(longestWait, false, { ref: false })])
}

export function healthRoute(http: FastifyInstance, db: Database) {
  let lastCheck = { at: -Infinity, ok: Promise.resolve(true) }
  http.get('/api/health', async (_, reply) => {
    if (performance.now() > lastCheck.at + answerHolds) lastCheck = { at: performance.now(), ok: canWrite(db) }
    const ok = await lastCheck.ok
    return reply.code(ok ? 200 : 503).send({ ok })
  })
}
