// What the sandbox's own cashier, contracts and printers answer to phones, and what a tester sees and decides of them.
import { and, desc, eq } from 'drizzle-orm'
import type { FastifyInstance } from 'fastify'
import type { Service } from '../http/http'
import { captcha } from '../schema'
import { judge } from './desk'
import { noticePayment } from './in-app'
import { contractPage } from './page'
import { printerDesk, printerRoutes } from './printer'
import { payment, sandbox_charge, sandbox_message, sandbox_review } from './schema'

interface Decision {
  Params: { id: string }
  Body: { status?: string } | null
}

async function decide(service: Service, where: ReturnType<typeof eq>, status: string | undefined) {
  if (status !== 'paid' && status !== 'refused') return
  const [changed] = await service.db.update(sandbox_charge).set({ status }).where(where).returning()
  // As a provider would: the shop's own payments hear of it at once.
  if (changed) await noticePayment(service, eq(payment.id, changed.id))
  return changed
}

export function sandboxRoutes(http: FastifyInstance, service: Service) {
  const { db } = service

  // Whoever has been given an order may pay it: its address holds a secret.
  http.post<Decision>(
    '/sandbox/cashier/:id',
    async ({ params, body }, reply) =>
      (await decide(service, eq(sandbox_charge.token, params.id), body?.status)) ?? reply.code(404).send({}),
  )

  // The same for a contract: it is opened in the phone's own browser.
  http.get<Decision>('/sandbox/contract/:id', async ({ params }, reply) => {
    const [found] = await db.select().from(sandbox_review).where(eq(sandbox_review.token, params.id))
    return found ? reply.type('text/html; charset=utf-8').send(contractPage(found)) : reply.code(404).send({})
  })
  http.post<Decision>('/sandbox/contract/:id', async ({ params }, reply) => {
    await judge(service, and(eq(sandbox_review.token, params.id), eq(sandbox_review.status, 'unsigned'))!, { status: 'waiting' })
    return reply.redirect(`/sandbox/contract/${params.id}`, 303)
  })

  printerRoutes(http, service)
}

/** For the tester. */
export function sandboxDesk(routes: FastifyInstance, service: Service) {
  const { db } = service
  routes.get('/sandbox/messages', async () => ({
    list: await db.select().from(sandbox_message).orderBy(desc(sandbox_message.id)).limit(100),
  }))
  routes.get('/sandbox/charges', async () => ({
    list: await db.select().from(sandbox_charge).orderBy(desc(sandbox_charge.created_at)).limit(100),
  }))
  routes.get<{ Params: { key: string } }>('/sandbox/captcha/:key', async ({ params }, reply) => {
    const [found] = await db.select({ answer: captcha.answer }).from(captcha).where(eq(captcha.key, params.key))
    return found ?? reply.code(404).send({ answer: '' })
  })
  routes.post<Decision>(
    '/sandbox/charge/:id',
    async ({ params, body }, reply) =>
      (await decide(service, eq(sandbox_charge.id, Number(params.id)), body?.status)) ??
      reply.code(400).send({ status: 'paid or refused' }),
  )
  printerDesk(routes, service)
}
