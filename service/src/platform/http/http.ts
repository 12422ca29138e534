import { mkdirSync } from 'node:fs'
import cors from '@fastify/cors'
import multipart from '@fastify/multipart'
import files from '@fastify/static'
import { day, minute, second } from '@velmora/contract/time'
import { ApiResultCode } from '@velmora/contract/wire'
import Fastify, { type FastifyInstance } from 'fastify'
import type { Database } from '../database/database'
import { openLocks } from '../database/locks'
import { folderAnswers } from '../disk'
import { cleanJson } from '../input'
import { logError } from '../log'
import type { Outside } from '../outside'
import type { Act } from '../outside/acts'
import { deskRoutes } from '../outside/desk-routes'
import { refuse, type AreaHooks } from '../shop'
import { admit, answer, explain, phoneOrigins, success } from './answer'
import type { AnyHandler } from './calls'
import { eventStreams } from './events'
import { healthRoute } from './health'
import { pagePolicy } from './page-policy'
import { shrink } from './shrink'
import { turns } from './turns'
import { saveUpload, uploadDir } from './uploads'

export interface Service {
  db: Database
  outside: Outside
  dataDir: string
  /** The folder of the service's own database, which may lie on another disk. */
  databaseDir?: string
  /** Proxies that are believed when they say where a request comes from; without it, those on this machine. */
  proxies?: string
  /** The built app, where this service serves it. */
  appDir?: string
  /** Opens the page on which stores' requests are decided, or testers play the outside world. */
  deskKey?: string
  now(): Date
  /** What the areas do about each other's work. */
  hooks: AreaHooks
}

/** The largest bodies: a signature beside a long list. Before sign-in there is nothing long to say, but for an announcement. */
const bodyLimit = 2 * 2 ** 20
const openBodyLimit = 50_000

export function openHttp(
  service: Service,
  handlers: Record<string, AnyHandler>,
  acts: Act[] = [],
  routes: ((http: FastifyInstance, service: Service) => void)[] = [],
): FastifyInstance {
  const http = Fastify({
    bodyLimit: openBodyLimit,
    forceCloseConnections: true,
    // Half-sent bodies take memory; a large picture may come by a slow line.
    requestTimeout: 3 * minute,
    // Limits count by address, and a proxy hands on whose it is.
    trustProxy: service.proxies ?? 'loopback',
    // A path may arrive with blanks at its end. Each run of them is looked at once: thousands would keep everybody waiting.
    rewriteUrl: request => (request.url ?? '/').replace(/(?<!%20)(%20)+(?=\?|$)/, ''),
  })
  http.register(cors, {
    origin: phoneOrigins,
    allowedHeaders: ['ApiToken', 'StoreId', 'client', 'Request-Key', 'Content-Type'],
    exposedHeaders: ['Clock'],
    maxAge: day / second,
  })
  http.register(multipart, { limits: { fileSize: 10 * 2 ** 20, files: 1 } })
  http.decorateRequest('signIn', null)
  http.decorateRequest('length', 0)
  const parseJson = http.getDefaultJsonParser('error', 'error')
  http.addContentTypeParser('application/json', { parseAs: 'string' }, (request, body, done) => {
    request.length = body.length
    parseJson(request, String(body), (error, parsed) => done(error, error ? undefined : cleanJson(String(body), parsed)))
  })

  http.addHook('onRequest', async ({ ip, ips, headers }) => {
    // Else all its people count as one, and shut each other out.
    if (headers['x-forwarded-for']) {
      if (ips!.length === 1) logError('PROXIES does not name this proxy', ip)
      // Only a proxy speaks HTTPS; the phone app names itself.
    } else if (headers.origin?.startsWith('https:') && !phoneOrigins.includes(headers.origin))
      logError('This proxy does not pass on X-Forwarded-For', ip)
  })
  http.addHook('onSend', shrink)
  http.setErrorHandler((error, request, reply) => {
    const answer = explain(error)
    if (answer.code === ApiResultCode.broken) logError(`${request.method} ${request.url.split('?')[0]}`, error)
    return reply.code(200).send(answer)
  })

  http.addHook('onSend', async (_, reply) => {
    reply.header('X-Content-Type-Options', 'nosniff')
    // A proxy that keeps whatever does not forbid it would show the desk to strangers, and a healthy service after its end.
    if (!reply.hasHeader('Cache-Control') && !reply.raw.hasHeader('Cache-Control')) reply.header('Cache-Control', 'no-store')
    if (reply.hasHeader('Content-Security-Policy')) return
    const type = String(reply.getHeader('Content-Type'))
    if (type.startsWith('text/html')) reply.header('Content-Security-Policy', pagePolicy())
    // Opened by itself, such a picture is a page, which may not do what ours do.
    if (type.startsWith('image/svg')) reply.header('Content-Security-Policy', pagePolicy("'none'"))
  })

  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  const locks = openLocks(service.db)
  http.addHook('onClose', locks.close)
  for (const [route, handler] of Object.entries(handlers)) {
    const [path, method] = route.startsWith('GET ') ? [route.slice(4), 'GET' as const] : [route, 'POST' as const]
    http.route({
      method,
      url: `/api${path}`,
      bodyLimit: handler.open ? openBodyLimit : bodyLimit,
      onRequest: (request, reply) => {
        // The app reckons by this clock in this zone, whatever the phone's own say.
        reply.header('Clock', `${service.now().getTime()} ${timeZone}`)
        return admit(service, request, handler)
      },
      handler: request => answer(service, locks, request, handler, method === 'GET' ? request.query : request.body),
    })
  }
  healthRoute(http, service)
  const signedIn = { onRequest: (request: Parameters<typeof admit>[1]) => admit(service, request, {}) }
  // Each is held in memory until it has arrived.
  const receiving = turns(50, 4)
  http.post('/api/upload', signedIn, async request => {
    const signIn = request.signIn!
    return success({ src: await receiving(signIn.store, async () => saveUpload(service, signIn, await request.file())) }, '')
  })
  for (const add of routes) add(http, service)
  service.outside.routes?.(http, service)
  const streams = eventStreams(service.db)
  http.addHook('preClose', streams.close)
  http.get('/api/events', signedIn, async (request, reply) =>
    reply
      .type('text/event-stream')
      .header('Cache-Control', 'no-store')
      // A proxy that collects answers would keep every message back.
      .header('X-Accel-Buffering', 'no')
      .send(await streams.open(request.signIn!.store, () => admit(service, request, {}))),
  )
  http.all('/api/*', async () => refuse('暂不支持该操作'))

  deskRoutes(http, service, acts)
  const root = uploadDir(service.dataDir)
  mkdirSync(root, { recursive: true, mode: 0o700 })
  http.addHook('onRequest', async ({ url }) => void (url.startsWith('/uploads/') && (await folderAnswers(service.dataDir))))
  http.register(files, {
    root,
    prefix: '/uploads/',
    cacheControl: false,
    setHeaders: reply => void reply.setHeader('Cache-Control', 'private, max-age=31536000, immutable'),
  })
  if (service.appDir) {
    http.register(files, {
      root: service.appDir,
      prefix: '/',
      decorateReply: false,
      preCompressed: true,
      cacheControl: false,
      setHeaders: (reply, path) =>
        void reply.setHeader('Cache-Control', path.includes('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache'),
    })
  }
  return http
}
