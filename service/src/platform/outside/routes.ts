// The page on which a tester plays everybody outside: it opens with the key that `npm start` prints.
import { createHash } from 'node:crypto'
import { desc, eq, isNull } from 'drizzle-orm'
import type { FastifyInstance } from 'fastify'
import { transact } from '../database/database'
import { explain, success } from '../http/answer'
import type { Service } from '../http/http'
import { pagePolicy } from '../http/page-policy'
import { logError } from '../log'
import { captcha, store } from '../schema'
import type { Act, Outsider } from './acts'
import { noticePayment } from './in-app'
import { sandboxPage } from './page'
import { printerDesk, printerRoutes } from './printer'
import { sandbox_charge, sandbox_message, sandbox_review } from './schema'

export function sandboxRoutes(http: FastifyInstance, service: Service, acts: Act[]) {
  const { db, sandboxKey, now, outside } = service
  type Decision = { Params: { id: string }; Body: { status?: string } | null }

  const decide = async (where: ReturnType<typeof eq>, status: string | undefined) => {
    if (status !== 'paid' && status !== 'refused') return
    const [changed] = await db.update(sandbox_charge).set({ status }).where(where).returning()
    // As a provider would: the shop's own payments hear of it at once.
    if (changed) await noticePayment(service, { reference: changed.id })
    return changed
  }

  // Whoever has been given an order may pay it: its address holds a secret.
  http.post<Decision>(
    '/sandbox/cashier/:id',
    async ({ params, body }, reply) => (await decide(eq(sandbox_charge.token, params.id), body?.status)) ?? reply.code(404).send({}),
  )

  printerRoutes(http, service)

  http.register(async routes => {
    routes.addHook('onRequest', async (request, reply) => {
      const { key } = request.query as { key?: string }
      if (key && key === sandboxKey && request.method === 'GET' && request.url.startsWith('/sandbox?')) {
        return reply.header('Set-Cookie', `sandbox=${key}; Path=/sandbox; HttpOnly; SameSite=Strict`).redirect('/sandbox')
      }
      const cookie = /(?:^|; )sandbox=(\w+)/.exec(request.headers.cookie ?? '')?.[1]
      if (sandboxKey !== (cookie ?? request.headers['sandbox-key'])) return reply.code(404).send()
    })

    const script = createHash('sha256')
      .update(/<script>(.*)<\/script>/s.exec(sandboxPage)![1]!)
      .digest('base64')
    routes.get('/sandbox', async (_, reply) =>
      reply
        .type('text/html; charset=utf-8')
        .header('Content-Security-Policy', pagePolicy(`'sha256-${script}'`))
        .send(sandboxPage),
    )
    routes.get('/sandbox/messages', async () => ({
      list: await db.select().from(sandbox_message).orderBy(desc(sandbox_message.id)).limit(100),
    }))
    routes.get('/sandbox/charges', async () => ({
      list: await db.select().from(sandbox_charge).orderBy(desc(sandbox_charge.created_at)).limit(100),
    }))
    routes.get('/sandbox/reviews', async () => ({
      list: await db.select().from(sandbox_review).orderBy(desc(sandbox_review.created_at)).limit(100),
    }))
    routes.get<{ Params: { key: string } }>('/sandbox/captcha/:key', async ({ params }, reply) => {
      const [found] = await db.select({ answer: captcha.answer }).from(captcha).where(eq(captcha.key, params.key))
      return found ?? reply.code(404).send({ answer: '' })
    })
    routes.post<Decision>(
      '/sandbox/charge/:id',
      async ({ params, body }, reply) =>
        (await decide(eq(sandbox_charge.id, params.id), body?.status)) ?? reply.code(400).send({ status: 'paid or refused' }),
    )
    routes.post<Decision>('/sandbox/review/:id', async ({ params, body }, reply) => {
      const status = body?.status
      if (status !== 'approved' && status !== 'refused') return reply.code(400).send({ status: 'approved or refused' })
      const [changed] = await db.update(sandbox_review).set({ status }).where(eq(sandbox_review.id, params.id)).returning()
      return changed ?? reply.code(404).send({})
    })

    printerDesk(routes, service)

    routes.get('/sandbox/acts', async () => ({
      list: acts.map(({ who, what, fields }) => ({ who, what, fields })),
      stores: await db
        .select({ id: store.id, name: store.nickname })
        .from(store)
        .where(isNull(store.deleted_at))
        .orderBy(store.id)
        .limit(100),
    }))
    routes.post<{ Params: { place: string }; Body: { store: number; sent: object } }>('/sandbox/act/:place', async ({ params, body }) => {
      try {
        const { input, run } = acts[Number(params.place)]!
        const sent = input.parse(body.sent)
        const after: Parameters<Outsider['after']>[0][] = []
        const outsider = {
          store: body.store,
          admin: { id: null },
          now,
          outside,
          after: (then: (typeof after)[0]) => void after.push(then),
        }
        const data = await transact(db, tx => run({ ...outsider, tx }, sent as never))
        for (const then of after) then(db).catch(error => logError('after an act', error))
        return success(data, '')
      } catch (error) {
        return explain(error)
      }
    })
  })
}
