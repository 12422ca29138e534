// The printer at a store's counter, for desks without Bluetooth. Phones write to it as to a real one, and a tester troubles it.
import { and, desc, eq, sql } from 'drizzle-orm'
import type { FastifyInstance } from 'fastify'
import type { Service } from '../http/http'
import { drawPaper } from './paper'
import { sandbox_paper, sandbox_printer } from './schema'

const printerStates = {
  on: '正常',
  off: '关机',
  slow: '缓慢',
  drop: '下一张中途断线',
  silent: '手机蓝牙未开',
}
export type PrinterState = keyof typeof printerStates

/** Each receipt begins by setting the printer to its start. */
const receiptStart = '1b40'
/** In the middle of even a short receipt. */
const dropsAfter = 200

interface PrinterCall {
  Params: { token: string }
  Body: { width: number; bytes: string }
}

/** For phones, which know the secret address. */
export function printerRoutes(http: FastifyInstance, { db }: Service) {
  const printerAt = async (token: string) => (await db.select().from(sandbox_printer).where(eq(sandbox_printer.token, token)))[0]
  const lastPaper = async (store_id: number) => {
    const [paper] = await db
      .select()
      .from(sandbox_paper)
      .where(eq(sandbox_paper.store_id, store_id))
      .orderBy(desc(sandbox_paper.id))
      .limit(1)
    return paper
  }

  http.get<PrinterCall>('/sandbox/printer/:token', async ({ params }, reply) => {
    const printer = await printerAt(params.token)
    return printer ? { state: printer.state } : reply.code(404).send({})
  })

  http.post<PrinterCall>('/sandbox/printer/:token', async ({ params, body }, reply) => {
    const printer = await printerAt(params.token)
    const { width, bytes } = body ?? {}
    if (!printer || ![58, 80].includes(width) || !/^([\da-f]{2}){1,20}$/.test(bytes)) return reply.code(400).send({})
    const { store_id, state } = printer
    if (state === 'off' || state === 'silent') return reply.code(410).send({})
    if (state === 'slow') await new Promise(resolve => setTimeout(resolve, 150))
    const paper = await lastPaper(store_id)
    if (!paper || bytes.startsWith(receiptStart)) await db.insert(sandbox_paper).values({ store_id, width, bytes })
    else {
      if (state === 'drop' && paper.bytes.length / 2 > dropsAfter) {
        await db.update(sandbox_printer).set({ state: 'on' }).where(eq(sandbox_printer.store_id, store_id))
        return reply.code(410).send({})
      }
      await db
        .update(sandbox_paper)
        .set({ bytes: sql`${sandbox_paper.bytes} || ${bytes}` })
        .where(eq(sandbox_paper.id, paper.id))
    }
    return {}
  })

  http.get<PrinterCall>('/sandbox/printer/:token/paper', async ({ params }, reply) => {
    const printer = await printerAt(params.token)
    const paper = printer && (await lastPaper(printer.store_id))
    return paper ? reply.type('image/svg+xml').send(pictureOf(paper)) : reply.code(404).send({})
  })
}

const pictureOf = ({ bytes, width }: typeof sandbox_paper.$inferSelect) => drawPaper(Buffer.from(bytes, 'hex'), width)

/** For the tester. */
export function printerDesk(routes: FastifyInstance, { db }: Service) {
  routes.get<{ Params: { store: string } }>('/sandbox/printers/:store', async ({ params }) => {
    const store_id = Number(params.store)
    const [printer] = await db.select().from(sandbox_printer).where(eq(sandbox_printer.store_id, store_id))
    const papers = await db
      .select({ id: sandbox_paper.id, size: sql<number>`length(${sandbox_paper.bytes})` })
      .from(sandbox_paper)
      .where(eq(sandbox_paper.store_id, store_id))
      .orderBy(desc(sandbox_paper.id))
      .limit(5)
    return { state: printer?.state, states: printerStates, papers }
  })
  routes.post<{ Params: { store: string }; Body: { state: PrinterState } }>('/sandbox/printers/:store', async ({ params, body }, reply) => {
    if (!(body?.state in printerStates)) return reply.code(400).send({ state: Object.keys(printerStates) })
    const [changed] = await db
      .update(sandbox_printer)
      .set({ state: body.state })
      .where(eq(sandbox_printer.store_id, Number(params.store)))
      .returning()
    return changed ? { state: changed.state } : reply.code(404).send({})
  })
  routes.get<{ Params: { store: string; id: string } }>('/sandbox/printers/:store/:id', async ({ params }, reply) => {
    const [paper] = await db
      .select()
      .from(sandbox_paper)
      .where(and(eq(sandbox_paper.store_id, Number(params.store)), eq(sandbox_paper.id, Number(params.id))))
    return paper ? reply.type('image/svg+xml').send(pictureOf(paper)) : reply.code(404).send({})
  })
}
