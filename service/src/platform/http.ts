import cors from '@fastify/cors'
import multipart from '@fastify/multipart'
import files from '@fastify/static'
import { ApiResultCode, type ApiResponse } from '@velmora/contract/wire'
import Fastify, { type FastifyInstance, type FastifyRequest } from 'fastify'
import { ZodError } from 'zod'
import type { AnyHandler, Handlers } from './calls'
import { read, transact, type Database, type Tx } from './database'
import { eventStreams } from './events'
import { logError } from './log'
import { claim, keepReply } from './once'
import type { Outside } from './outside'
import { sandboxRoutes } from './outside/sandbox'
import { findSession, keepSession, type SignIn } from './session'
import { noRight, Refusal, refuse, type Desk, type Shop, type Steps } from './shop'
import { saveUpload, uploadDir } from './uploads'

export interface Service {
  db: Database
  outside: Outside
  dataDir: string
  /** The built app, where this service serves it. */
  appDir?: string
  now(): Date
}

/** Where the phone's web view says that it comes from. */
const phoneOrigins = ['https://localhost', 'http://localhost', 'capacitor://localhost', 'ionic://localhost']

export function openHttp(service: Service, handlers: Handlers): FastifyInstance {
  const http = Fastify({
    bodyLimit: 5 * 2 ** 20,
    forceCloseConnections: true,
    // Limits count by address, and a proxy on this machine hands on whose it is.
    trustProxy: 'loopback',
    // A path may arrive with a blank at its end.
    rewriteUrl: request => (request.url ?? '/').replace(/(%20)+(?=\?|$)/, ''),
  })
  http.register(cors, { origin: phoneOrigins, allowedHeaders: ['ApiToken', 'StoreId', 'client', 'Request-Key', 'Content-Type'], maxAge: 86_400 })
  http.register(multipart, { limits: { fileSize: 10 * 2 ** 20, files: 1 } })

  http.setErrorHandler((error, request, reply) => {
    const answer = explain(error)
    if (answer.code === ApiResultCode.broken) logError(`${request.method} ${request.url.split('?')[0]}`, error)
    return reply.code(200).send(answer)
  })

  for (const [route, handler] of Object.entries(handlers)) {
    const [path, method] = route.startsWith('GET ') ? [route.slice(4), 'GET' as const] : [route, 'POST' as const]
    http.route({
      method,
      url: `/api${path}`,
      handler: async request => answer(service, handler, path, request, method === 'GET' ? request.query : request.body),
    })
  }
  http.get('/api/health', async () => ({ ok: true }))
  http.post('/api/upload', async request => {
    const signIn = await read(service.db, tx => signedIn(tx, request, service.now()))
    if (!signIn) refuse('', ApiResultCode.signInExpired)
    return success({ src: await saveUpload(service.dataDir, await request.file()) }, '')
  })
  const streams = eventStreams(service.db)
  http.addHook('preClose', streams.close)
  http.get('/api/events', async (request, reply) => {
    const desk = { now: service.now, after: () => {}, outside: service.outside }
    const mayListen = () => read(service.db, tx => enter({ ...desk, tx }, request, {}))
    const { store } = await mayListen()
    return reply.type('text/event-stream').header('Cache-Control', 'no-store').send(await streams.open(store, mayListen))
  })
  http.all('/api/*', async () => refuse('暂不支持该操作'))

  sandboxRoutes(http, service.db)
  http.register(files, {
    root: uploadDir(service.dataDir),
    prefix: '/uploads/',
    immutable: true,
    maxAge: '365d',
    setHeaders: reply => void reply.setHeader('X-Content-Type-Options', 'nosniff'),
  })
  if (service.appDir) {
    http.register(files, {
      root: service.appDir,
      prefix: '/',
      decorateReply: false,
      preCompressed: true,
      setHeaders: (reply, path) => void reply.setHeader('Cache-Control', path.includes('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache'),
    })
  }
  return http
}

const success = (data: unknown, msg: string): ApiResponse => ({ code: ApiResultCode.ok, msg, data: data ?? null })

function explain(error: unknown): ApiResponse {
  if (error instanceof Refusal) return { code: error.code, msg: error.message, data: null }
  if (error instanceof ZodError) {
    const issue = error.issues[0]
    // Our own texts are Chinese; the library's are for developers.
    const msg = issue && /[\u4e00-\u9fff]/.test(issue.message) ? issue.message : `参数有误：${issue?.path.join('.') ?? ''}`
    return { code: ApiResultCode.refused, msg, data: null }
  }
  return { code: ApiResultCode.broken, msg: '系统繁忙，请稍后再试', data: null }
}

const header = (request: FastifyRequest, name: string) => String(request.headers[name] ?? '')

async function signedIn(tx: Tx, request: FastifyRequest, now: Date) {
  return findSession(tx, header(request, 'apitoken'), Number(header(request, 'storeid')) || null, now)
}

async function answer(service: Service, handler: AnyHandler, path: string, request: FastifyRequest, body: unknown): Promise<ApiResponse> {
  const sent = handler.input?.parse(body ?? {})
  let used: SignIn | undefined

  /** One transaction of this call, with whoever signed in. */
  const within = async (run: (shop: Desk) => Promise<ApiResponse>, once: boolean): Promise<ApiResponse> => {
    let after: (() => Promise<unknown>)[] = []
    const reply = await (handler.writes ? transact : read)(service.db, async tx => {
      after = []
      const desk: Desk = { tx, now: service.now, after: run => void after.push(run), outside: service.outside }
      if (handler.open) return run(desk)
      const shop = await enter(desk, request, handler)
      used = shop.signIn
      const key = once && handler.writes ? header(request, 'request-key') : ''
      if (!key) return run(shop)
      const earlier = await claim(shop, path, key, sent)
      if (earlier) return earlier
      const reply = await run(shop)
      await keepReply(shop, path, key, reply)
      return reply
    }).catch(async error => {
      if (error instanceof Refusal && error.keep) await transact(service.db, error.keep)
      throw error
    })
    for (const run of after) run().catch(error => logError(`after ${path}`, error))
    return reply
  }

  const done = handler.done ?? ''
  let reply: ApiResponse
  if (handler.steps) {
    const steps: Steps<Desk> = {
      async transact<T>(run: (shop: Desk) => Promise<T>) {
        let result: T
        await within(async shop => success((result = await run(shop)), ''), false)
        return result!
      },
      outside: service.outside,
      now: service.now,
      address: request.ip,
      key: header(request, 'request-key'),
    }
    reply = success(await handler.steps(steps as never, sent), done)
  } else {
    reply = await within(async shop => success(await handler.run!(shop as never, sent), done), true)
  }
  if (used?.stale) await transact(service.db, tx => keepSession(tx, used!.key, service.now()))
  return reply
}

/** Finds out who calls, for which store, and whether he may. */
async function enter(desk: Desk, request: FastifyRequest, handler: AnyHandler): Promise<Shop & { signIn: SignIn }> {
  const signIn = await signedIn(desk.tx, request, desk.now())
  if (!signIn) refuse('登录已过期', ApiResultCode.signInExpired)
  const { admin, rights, store } = signIn
  // The account may have been moved to another store: signing in again leads there.
  if (!store) refuse(noRight, ApiResultCode.signInAgain)
  const shop: Shop & { signIn: SignIn } = {
    ...desk,
    store,
    admin,
    session: signIn.key,
    can: right => admin.is_admin === 1 || rights.has(right),
    passed: users_id => signIn.passed.includes(users_id),
    signIn,
  }
  const wanted = [handler.right ?? []].flat()
  if (handler.admin ? admin.is_admin !== 1 : wanted.length > 0 && !wanted.some(shop.can)) refuse(noRight)
  return shop
}
