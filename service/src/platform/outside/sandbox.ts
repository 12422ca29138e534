// Stands in for the outside world: nothing leaves the machine, and a tester plays the other side at /sandbox.
import { desc, eq } from 'drizzle-orm'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isIP } from 'node:net'
import { captcha } from '../schema'
import type { Database } from '../database'
import type { Outside } from './index'
import { sandboxPage } from './page'
import { sandbox_charge, sandbox_message, sandbox_review } from './schema'

export function sandbox(db: Database): Outside {
  const statusOf = async (id: string) => {
    const [found] = await db.select().from(sandbox_charge).where(eq(sandbox_charge.id, id))
    return found?.status ?? 'refused'
  }
  return {
    async send({ kind, to, text, code = '', extras }) {
      await db.insert(sandbox_message).values({ kind, to, text, code, extras })
    },
    payment: {
      async charge(id, authCode, amount) {
        const status = authCode.endsWith('0') ? 'refused' : authCode.endsWith('9') ? 'waiting' : 'paid'
        await db.insert(sandbox_charge).values({ id, amount, status }).onConflictDoNothing()
        return statusOf(id)
      },
      status: statusOf,
      async giveBack(id) {
        await db.update(sandbox_charge).set({ status: 'returned' }).where(eq(sandbox_charge.id, id))
        return statusOf(id)
      },
    },
    review: {
      async submit(id, kind, text) {
        await db
          .insert(sandbox_review)
          .values({ id, kind, text, status: 'waiting' })
          .onConflictDoUpdate({ target: sandbox_review.id, set: { text, status: 'waiting' } })
      },
      async verdict(id) {
        const [found] = await db.select().from(sandbox_review).where(eq(sandbox_review.id, id))
        return found?.status ?? 'refused'
      },
    },
  }
}

/** Whether a request was made on this machine itself, not handed on by a proxy. */
function fromHere({ ip, headers }: FastifyRequest): boolean {
  const host = (headers.host ?? '').replace(/:\d+$/, '').replace(/^\[|\]$/g, '')
  const local = (address: string) => /^(::ffff:)?127\./.test(address) || address === '::1'
  return local(ip) && (host === 'localhost' || (isIP(host) > 0 && local(host))) && !headers['x-forwarded-for'] && !headers.forwarded
}

export function sandboxRoutes(http: FastifyInstance, db: Database) {
  http.register(async routes => {
    routes.addHook('onRequest', async (request, reply) => {
      if (!fromHere(request)) return reply.code(404).send()
      // A page of another site must not play the outside world.
      if (request.method === 'POST' && request.headers['sec-fetch-site'] && request.headers['sec-fetch-site'] !== 'same-origin') return reply.code(403).send()
    })

    const messages = async () => ({
      list: await db
        .select({ kind: sandbox_message.kind, to: sandbox_message.to, text: sandbox_message.text, code: sandbox_message.code, extras: sandbox_message.extras })
        .from(sandbox_message)
        .orderBy(desc(sandbox_message.id))
        .limit(100),
    })
    const charges = async () => ({ list: await db.select().from(sandbox_charge).orderBy(desc(sandbox_charge.created_at)).limit(100) })
    const reviews = async () => ({ list: await db.select().from(sandbox_review).orderBy(desc(sandbox_review.created_at)).limit(100) })

    routes.get('/sandbox', async (_, reply) => reply.type('text/html; charset=utf-8').send(sandboxPage))
    routes.get('/sandbox/messages', messages)
    routes.get('/sandbox/charges', charges)
    routes.get('/sandbox/reviews', reviews)
    routes.get<{ Params: { key: string } }>('/sandbox/captcha/:key', async ({ params }, reply) => {
      const [found] = await db.select({ answer: captcha.answer }).from(captcha).where(eq(captcha.key, params.key))
      return found ?? reply.code(404).send({ answer: '' })
    })

    type Decision = { Params: { id: string }; Body: { status?: string } }
    routes.post<Decision>('/sandbox/charge/:id', async ({ params, body }, reply) => {
      const status = body?.status
      if (status !== 'paid' && status !== 'refused') return reply.code(400).send({ status: 'paid or refused' })
      const [changed] = await db.update(sandbox_charge).set({ status }).where(eq(sandbox_charge.id, params.id)).returning()
      return changed ?? reply.code(404).send({})
    })
    routes.post<Decision>('/sandbox/review/:id', async ({ params, body }, reply) => {
      const status = body?.status
      if (status !== 'approved' && status !== 'refused') return reply.code(400).send({ status: 'approved or refused' })
      const [changed] = await db.update(sandbox_review).set({ status }).where(eq(sandbox_review.id, params.id)).returning()
      return changed ?? reply.code(404).send({})
    })
  })
}
