// The one way to the service.
import { ApiResultCode, isLost, type ApiResponse } from '@velmora/contract/wire'
import { toRaw } from 'vue'
import { hideLoading, pending, showLoading, toast } from '@/platform/feedback'
import { networkError, watchNetwork } from '@/platform/phone/network'
import type { Reply } from '@/platform/screen'
import { relaunch } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { setClock } from '@/platform/time'

export interface CallOptions {
  /** Says that the network is slow when no reply has come after half a second. */
  isLoadding?: true
  /** The key of the opened form that posts this: whatever is posted under one key is booked once. */
  key?: string
}

/** Where the service is: this page's own origin, unless the build names another for phones. */
const origin = (import.meta.env.VITE_SERVICE ?? '').replace(/\/+$/, '')
export const baseURL = `${origin}/api`

/** Ends a call that nobody has answered for a minute. Older phones have no `AbortSignal.timeout`. */
export function timeLimit(): AbortSignal {
  const limit = new AbortController()
  setTimeout(() => limit.abort(), 60_000)
  return limit.signal
}

export function signInHeaders(): Record<string, string> {
  const token = storage.get('user_token')
  return { ApiToken: token, StoreId: token && String(storage.get('id')) }
}

// Records hold pictures' addresses without the service's origin, which a phone needs to show them. Several may stand in one text.
export const withOrigin = (text: string) => (origin ? text.replace(/([",])\/uploads\//g, `$1${origin}/uploads/`) : text)
const withoutOrigin = (text: string) => (origin ? text.replaceAll(`${origin}/uploads/`, '/uploads/') : text)

/** Keys of posts that nobody has answered: the same post bears the same key for a minute. After that it is meant as another one. */
const unanswered = new Map<string, { key: string; since: number }>()

/** For `CallOptions.key`. */
export const newKey = () =>
  `${storage.get('id')}-${Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => byte.toString(16).padStart(2, '0')).join('')}`

export async function post<T>(path: string, body: object = {}, { isLoadding, key }: CallOptions = {}): Promise<Reply<T>> {
  const text = withoutOrigin(JSON.stringify(body))
  const post = `${path} ${text}`
  const earlier = unanswered.get(post)
  const sentKey = key ?? (earlier && performance.now() - earlier.since < 60_000 ? earlier.key : newKey())
  const headers = { 'Content-Type': 'application/json', 'Request-Key': sentKey }
  const reply = await call<T>(path, { method: 'POST', body: text, headers }, isLoadding)
  unanswered.delete(post)
  if (!key && reply && isLost(reply.data.code)) unanswered.set(post, { key: sentKey, since: performance.now() })
  return reply
}

export function get<T>(path: string, fields: Record<string, unknown> = {}): Promise<Reply<T>> {
  const query = new URLSearchParams(
    Object.entries(fields)
      .filter(([, value]) => value !== undefined)
      .map(([name, value]) => [name, String(value)]),
  ).toString()
  return call<T>(query ? `${path}?${query}` : path, { method: 'GET' })
}

async function call<T>(path: string, request: RequestInit, isLoadding?: true): Promise<Reply<T>> {
  const slowTimer = isLoadding && setTimeout(() => showLoading('网速慢请稍候~', true), 500)
  let reply: Response | undefined
  let text = ''
  const signIn = signInHeaders()
  const askedAt = Date.now()
  // The raw value: a list that read the reactive one would load again with every call.
  pending.calls = toRaw(pending).calls + 1
  try {
    reply = await fetch(`${baseURL}/${path.trim().replace(/^\//, '')}`, {
      ...request,
      headers: { ...signIn, client: 'app', ...request.headers },
      signal: timeLimit(),
    })
    const [time, zone] = reply.headers.get('Clock')?.split(' ') ?? []
    if (zone) setClock(Number(time), zone, askedAt)
    text = await reply.text()
  } catch {
    // No reply, or one that broke off.
    reply = undefined
  }
  pending.calls--
  clearTimeout(slowTimer)
  hideLoading()

  // A gateway's own page or message, and whatever stands before the internet, is no reply of ours.
  const data = reply && parse<T>(text)
  if (!data) {
    watchNetwork()
    return { data: { code: ApiResultCode.transport, msg: networkError, data: null } as ApiResponse<T> }
  }
  const expired = data.code === ApiResultCode.signInExpired
  if (expired || data.code === ApiResultCode.signInAgain) await signInAgain(signIn, expired)
  return !expired && { data }
}

/** A slow reply may be about an earlier sign-in: the present one stays. */
export async function signInAgain({ ApiToken }: Record<string, string>, expired = true) {
  if (ApiToken !== storage.get('user_token')) return
  if (expired) await storage.clear()
  toast('登录已过期请重新登录！！！')
  relaunch('/pages/login/login')
}

function parse<T>(text: string): ApiResponse<T> | undefined {
  try {
    const body = JSON.parse(withOrigin(text)) as ApiResponse<T> | null
    const code = Number(body?.code ?? NaN)
    return Number.isNaN(code) ? undefined : { ...body!, code }
  } catch {
    return undefined
  }
}
