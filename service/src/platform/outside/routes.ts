// The page on which a tester plays everybody outside: it opens with the key that `npm start` prints.
import { createHash, randomBytes } from 'node:crypto'
import { and, desc, eq, inArray, isNull, type SQL } from 'drizzle-orm'
import type { FastifyInstance } from 'fastify'
import { explain, success } from '../http/answer'
import type { Service } from '../http/http'
import { pagePolicy } from '../http/page-policy'
import { inStore } from '../open-shop'
import { captcha, store } from '../schema'
import type { Act } from './acts'
import { noticePayment } from './in-app'
import { contractPage, sandboxPage } from './page'
import { printerDesk, printerRoutes } from './printer'
import { followReviews, noticeReview } from './reviews'
import { sandbox_charge, sandbox_message, sandbox_review } from './schema'

export function sandboxRoutes(http: FastifyInstance, service: Service, acts: Act[]) {
  const { db, sandboxKey } = service
  type Decision = { Params: { id: string }; Body: { status?: string; reason?: string; granted?: string } | null }

  const decide = async (where: ReturnType<typeof eq>, status: string | undefined) => {
    if (status !== 'paid' && status !== 'refused') return
    const [changed] = await db.update(sandbox_charge).set({ status }).where(where).returning()
    // As a provider would: the shop's own payments hear of it at once.
    if (changed) await noticePayment(service, changed.id)
    return changed
  }

  // Whoever has been given an order may pay it: its address holds a secret.
  http.post<Decision>(
    '/sandbox/cashier/:id',
    async ({ params, body }, reply) => (await decide(eq(sandbox_charge.token, params.id), body?.status)) ?? reply.code(404).send({}),
  )

  const judge = async (which: SQL, verdict: Partial<typeof sandbox_review.$inferInsert>) => {
    const undecided = inArray(sandbox_review.status, ['waiting', 'unsigned'])
    const [changed] = await db.update(sandbox_review).set(verdict).where(and(which, undecided)).returning()
    if (changed) await noticeReview(service, changed.id)
    return changed
  }

  // The same for a contract: it is opened in the phone's own browser.
  http.get<Decision>('/sandbox/contract/:id', async ({ params }, reply) => {
    const [found] = await db.select().from(sandbox_review).where(eq(sandbox_review.token, params.id))
    return found ? reply.type('text/html; charset=utf-8').send(contractPage(found)) : reply.code(404).send({})
  })
  http.post<Decision>('/sandbox/contract/:id', async ({ params }, reply) => {
    await judge(and(eq(sandbox_review.token, params.id), eq(sandbox_review.status, 'unsigned'))!, { status: 'waiting' })
    return reply.redirect(`/sandbox/contract/${params.id}`, 303)
  })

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
    routes.get('/sandbox/reviews', async () => {
      // What has just been asked for would be handed over within a minute.
      await followReviews.run(service)
      return { list: await db.select().from(sandbox_review).orderBy(desc(sandbox_review.created_at)).limit(100) }
    })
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
      const { status, reason = '', granted = '' } = body ?? {}
      if (status !== 'approved' && status !== 'refused' && status !== 'unsigned')
        return reply.code(400).send({ status: 'approved, refused or unsigned' })
      const token = status === 'unsigned' ? randomBytes(16).toString('hex') : null
      return (await judge(eq(sandbox_review.id, params.id), { status, reason, granted, token })) ?? reply.code(404).send({})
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
        const { what, input, run } = acts[Number(params.place)]!
        const sent = input.parse(body.sent)
        const data = await inStore(service, body.store, what, shop => run(shop, sent as never))
        return success(data, '')
      } catch (error) {
        return explain(error)
      }
    })
  })
}
