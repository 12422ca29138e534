// The page on which others decide what stores ask for, and do what customers and the platform do. Whoever runs the service works there;
// with the sandbox it is a tester, who sees what has reached everybody outside, too.
import { createHash, randomBytes } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { minute } from '@velmora/contract/time'
import { and, desc, eq, isNull, lt, sql } from 'drizzle-orm'
import type { FastifyInstance, FastifyReply } from 'fastify'
import { timeText } from '../dates'
import { sharedText } from '../disk'
import { explain, success } from '../http/answer'
import type { Service } from '../http/http'
import { pagePolicy } from '../http/page-policy'
import { recentFaults } from '../log'
import { checkOpen, inStore } from '../open-shop'
import { store } from '../schema'
import type { Act } from './acts'
import { judge, ours } from './desk'
import { deskPage, keyPage } from './page'
import { followReviews, hasPapers, papersOf, undoneFor } from './reviews'
import { sandboxDesk, sandboxRoutes } from './sandbox-routes'
import { review, sandbox_review } from './schema'
import { endReturn, stuckReturns } from './stuck-returns'

export const deskPath = (played: boolean) => (played ? '/sandbox' : '/desk')

export const deskKeyFile = (dataDir: string) => join(dataDir, 'desk-key')

/** The same after each start. */
export function readDeskKey(dataDir: string): string {
  mkdirSync(dataDir, { recursive: true })
  return sharedText(deskKeyFile(dataDir), randomBytes(16).toString('hex'))
}

interface Decision {
  Params: { id: string }
  Body: { status?: string; reason?: string; granted?: string; link?: string } | null
}

export function deskRoutes(http: FastifyInstance, service: Service, acts: Act[]) {
  const { db, deskKey, outside } = service
  if (!deskKey) return
  const { played } = outside
  const deskRoot = deskPath(played)
  const cookie = new RegExp(`(?:^|; )${deskRoot.slice(1)}=(\\w+)`)

  const letIn = (reply: FastifyReply) => {
    const secure = reply.request.protocol === 'https' ? '; Secure' : ''
    return reply.header('Set-Cookie', `${deskRoot.slice(1)}=${deskKey}; Path=${deskRoot}; HttpOnly; SameSite=Strict${secure}`)
  }
  const show = (reply: FastifyReply, page: string) => {
    const script = createHash('sha256')
      .update(/<script>(.*)<\/script>/s.exec(page)![1]!)
      .digest('base64')
    return reply
      .type('text/html; charset=utf-8')
      .header('Content-Security-Policy', pagePolicy(`'sha256-${script}'`))
      .send(page)
  }

  if (played) sandboxRoutes(http, service)
  else
    http.post<{ Body: { key?: string } | null }>(deskRoot, async ({ body }, reply) =>
      body?.key === deskKey ? letIn(reply).send({}) : reply.code(403).send({}),
    )

  http.register(async routes => {
    routes.addHook('onRequest', async (request, reply) => {
      const { key } = request.query as { key?: string }
      const page = request.method === 'GET' && request.url.split('?')[0] === deskRoot
      // The key of the sandbox is new at each start, and may stand in an address.
      if (played && page && key === deskKey) return letIn(reply).redirect(deskRoot)
      if (deskKey === (cookie.exec(request.headers.cookie ?? '')?.[1] ?? request.headers['sandbox-key'])) return
      return played || !page ? reply.code(404).send() : show(reply, keyPage)
    })
    const page = deskPage(played)
    routes.get(deskRoot, async (_, reply) => show(reply, page))

    routes.get(`${deskRoot}/reviews`, async () => {
      // What has just been asked for would be handed over within a minute.
      if (played) await followReviews.run(service)
      const list = await db
        .select({ review: sandbox_review, store: store.nickname })
        .from(sandbox_review)
        .leftJoin(review, eq(sandbox_review.id, sql`'review-' || ${review.id}`))
        .leftJoin(store, eq(store.id, review.store_id))
        .orderBy(desc(ours), desc(sandbox_review.created_at))
        // Nobody who asks for much pushes others off the page.
        .limit(1000)
      // The SMS provider has not let us hand them in: a key may lack a right.
      const notTaken = await db
        .select({ id: review.id, kind: review.kind, text: review.text, store: store.nickname })
        .from(review)
        .leftJoin(store, eq(store.id, review.store_id))
        .where(and(isNull(review.done_at), eq(review.status, 'new'), lt(review.created_at, new Date(service.now().getTime() - 2 * minute))))
      return {
        list: [
          ...notTaken.map(row => ({ ...row, status: 'new', reason: '' })),
          ...list.map(({ review, store }) => ({ ...review, store, papers: hasPapers(review.kind) })),
        ],
      }
    })
    routes.get<Decision>(`${deskRoot}/review/:id`, ({ params }) => papersOf(service, params.id))
    routes.post<Decision>(`${deskRoot}/review/:id`, async ({ params, body }, reply) => {
      const { status, reason = '', granted = '', link = '' } = body ?? {}
      if (status !== 'approved' && status !== 'refused' && status !== 'unsigned')
        return reply.code(400).send({ status: 'approved, refused or unsigned' })
      if (!played && status === 'unsigned' && !/^https?:/.test(link)) return reply.code(400).send({ link: 'an address' })
      const undone = status === 'approved' && (await undoneFor(service, params.id))
      if (undone) return reply.code(409).send({ msg: undone })
      const token = played && status === 'unsigned' ? randomBytes(16).toString('hex') : null
      const signedAt = token ? `${deskRoot}/contract/${token}` : link
      const changed = await judge(service, eq(sandbox_review.id, params.id), { status, reason, granted, token, link: signedAt })
      return changed ?? reply.code(404).send({})
    })

    if (played) sandboxDesk(routes, service)
    else {
      routes.get(`${deskRoot}/faults`, async () => ({ list: recentFaults().slice(0, 50) }))
      routes.get(`${deskRoot}/returns`, async () => ({
        list: (await stuckReturns(db)).map(row => ({ ...row, created_at: timeText(row.created_at) })),
      }))
      routes.post<{ Params: { number: string } }>(
        `${deskRoot}/return/:number`,
        async ({ params }, reply) => (await endReturn(db, params.number)) ?? reply.code(404).send({ msg: '该款项已原路退回' }),
      )
    }

    routes.get(`${deskRoot}/acts`, async () => ({
      list: acts.map(({ who, what, fields }) => ({ who, what, fields })),
      stores: await db
        .select({ id: store.id, name: store.nickname })
        .from(store)
        .where(isNull(store.deleted_at))
        .orderBy(store.id)
        .limit(5000),
    }))
    routes.post<{ Params: { place: string }; Body: { store: number; sent: object } }>(
      `${deskRoot}/act/:place`,
      async ({ params, body }) => {
        try {
          const { what, input, run } = acts[Number(params.place)]!
          const sent = input.parse(body.sent)
          const data = await inStore(service, body.store, what, async shop => {
            // Announcements need no store, and may come before the first.
            if (body.store) await checkOpen(shop)
            return run(shop, sent as never)
          })
          return success(data, '')
        } catch (error) {
          return explain(error)
        }
      },
    )
  })
}
