// How a call is carried out: who may make it, in which transactions, and what goes back.
import { ApiResultCode, type ApiResponse } from '@velmora/contract/wire'
import type { FastifyRequest } from 'fastify'
import { ZodError } from 'zod'
import { databaseCode, read, singleRead, transact, transactThen, type Tx } from '../database/database'
import type { Locks } from '../database/locks'
import { openShop } from '../open-shop'
import { noRight, Refusal, refuse, type Desk, type SignedIn, type Steps } from '../shop'
import type { AnyHandler } from './calls'
import type { Service } from './http'
import { limit, limitWriting, lineOf } from './limits'
import { claim, keepReply, onceInSteps, type Post } from './once'
import { digest, findSession, keepSession, usePass, type SignIn } from './session'
import { turns } from './turns'

declare module 'fastify' {
  interface FastifyRequest {
    /** Whoever calls, once he has been let in. */
    signIn: (SignIn & { store: number }) | null
    /** How long its body is. */
    length: number
  }
}

/** Where the phone's web view says that it comes from. */
export const phoneOrigins = ['https://localhost', 'http://localhost', 'capacitor://localhost', 'ionic://localhost']

/** As the contract names the call. */
const pathOf = ({ routeOptions }: FastifyRequest) => routeOptions.url!.replace(/^\/api/, '')
const header = (request: FastifyRequest, name: string) => String(request.headers[name] ?? '')

export const success = (data: unknown, msg: string): ApiResponse => ({ code: ApiResultCode.ok, msg, data: data ?? null })

/** Finds out who calls, for which store, and whether he may: before a body is read that could be large. */
export async function admit(service: Service, request: FastifyRequest, handler: AnyHandler) {
  if (handler.open) {
    if (handler.tries) await limit(stepsOf(service, request, handler), `${pathOf(request)} ${lineOf(request.ip)}`, handler.tries, 10)
    return
  }
  const storeHeader = header(request, 'storeid')
  if (!/^\d{0,15}$/.test(storeHeader)) refuse('参数有误：StoreId')
  const signIn = await findSession(singleRead(service.db), header(request, 'apitoken'), Number(storeHeader) || null, service.now())
  if (!signIn) refuse('登录已过期', { code: ApiResultCode.signInExpired })
  const { store, admin, rights } = signIn
  // The account may have been moved to another store: signing in again leads there.
  if (!store) refuse(noRight, { code: ApiResultCode.signInAgain })
  const neededRights = [handler.right ?? []].flat()
  if (admin.is_admin !== 1 && (handler.admin || (neededRights.length > 0 && !neededRights.some(right => rights.has(right)))))
    refuse(noRight)
  request.signIn = { ...signIn, store }
}

export async function answer(
  service: Service,
  locks: Locks,
  request: FastifyRequest,
  handler: AnyHandler,
  body: unknown,
): Promise<ApiResponse> {
  const sent = handler.input?.parse(body ?? {})
  const { signIn } = request
  if (handler.writes && signIn) limitWriting(signIn.chain, request.length, service.now())
  const key = header(request, 'request-key')
  const post: Post | undefined =
    handler.writes && signIn && key
      ? {
          store: signIn.store,
          admin: signIn.admin.id,
          path: pathOf(request),
          key,
          sent,
          whenRefused: handler.whenRefused && (tx => handler.whenRefused!(tx, sent as never, signIn.admin.id)),
        }
      : undefined

  const succeeded = (data: unknown) => {
    const { done = '' } = handler
    return success(data, typeof done === 'string' ? done : done(data as never))
  }
  let reply: ApiResponse
  if (handler.steps) {
    const steps = stepsOf(service, request, handler)
    const carryOut = async () => succeeded(await handler.steps!(steps as never, sent))
    reply = await (post ? onceInSteps(service.db, locks, post, carryOut) : carryOut())
  } else {
    reply = await inTransaction(service, request, handler, async shop => {
      const earlier = post && (await claim(shop.tx, post))
      if (earlier) return earlier
      const reply = succeeded(await handler.run!(shop as never, sent))
      if (post) await keepReply(shop.tx, post, reply)
      return reply
    })
  }
  if (signIn?.stale) await transact(service.db, tx => keepSession(tx, signIn, service.now(), lineOf(request.ip)))
  return reply
}

/** Fewer than there are connections, which sign-ins, locks and the clock need, too. */
const [writing, reading] = [turns(4), turns(6)]

/** One transaction of a call. */
async function inTransaction<T>(
  service: Service,
  request: FastifyRequest,
  handler: AnyHandler,
  run: (shop: Desk) => Promise<T>,
): Promise<T> {
  const work = (tx: Tx, after: Desk['after']) => run(shopOf(service, request, tx, after))
  const [inTurn, open] = handler.writes ? [writing, transact] : [reading, read]
  const who = request.signIn?.store ?? lineOf(request.ip)
  return inTurn(who, () => transactThen(service.db, pathOf(request), work, open)).catch(async error => {
    if (error instanceof Refusal && error.keep) await transact(service.db, error.keep)
    throw error
  })
}

function shopOf(service: Service, { signIn }: FastifyRequest, tx: Tx, after: Desk['after']): Desk | SignedIn {
  if (!signIn) return { tx, after, now: service.now, outside: service.outside }
  const { store, admin, rights, key } = signIn
  return {
    ...openShop(service, store, tx, after),
    admin,
    session: key,
    can: right => admin.is_admin === 1 || rights.has(right),
    passed: users_id => usePass(tx, key, users_id),
  }
}

function stepsOf(service: Service, request: FastifyRequest, handler: AnyHandler): Steps<Desk> {
  const key = header(request, 'request-key')
  return {
    transact: run => inTransaction(service, request, { ...handler, writes: true }, run),
    outside: service.outside,
    now: service.now,
    address: lineOf(request.ip),
    phone: { address: request.ip.replace(/^::ffff:/, ''), app: phoneOrigins.includes(header(request, 'origin')) },
    key: key && digest(key),
  }
}

/** What the database says of values that no column holds, or of text that is none. */
const valueFaults: Record<string, string> = {
  22003: '数值过大',
  22008: '日期有误',
  22021: '内容含有无法保存的字符',
  '22P05': '内容含有无法保存的字符',
}

export function explain(error: unknown): ApiResponse {
  const refused = (msg: string) => ({ code: ApiResultCode.refused, msg, data: null })
  if (error instanceof Refusal)
    return { code: error.code, msg: error.message, data: error.reason ? { ...error.data, reason: error.reason } : null }
  if (error instanceof ZodError) {
    const issue = error.issues[0]
    // Our own texts are Chinese; the library's are for developers.
    return refused(issue && /[\u4e00-\u9fff]/.test(issue.message) ? issue.message : `参数有误：${issue?.path.join('.') ?? ''}`)
  }
  // Lists within lists, thousands deep.
  if (error instanceof RangeError && error.message.includes('call stack')) return refused('数据格式有误')
  const { statusCode = 500 } = error as { statusCode?: number }
  if (statusCode === 413) return refused('提交的内容过大')
  if (statusCode < 500) return refused('数据格式有误')
  const reason = valueFaults[databaseCode(error)]
  return reason ? refused(reason) : { code: ApiResultCode.broken, msg: '系统繁忙，请稍后再试', data: null }
}
