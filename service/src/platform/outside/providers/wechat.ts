// Who somebody is in WeChat, and messages of a service account to those who follow it.
import { minute, second } from '@velmora/contract/time'
import { z } from 'zod'
import { refuse } from '../../shop'
import type { Message, Outside } from '../index'
import { shortened } from '../texts'
import { parseSettings } from './provider'

interface Failed {
  errcode?: number
}

/** Addresses hold keys and codes: only the number of a fault goes on. */
async function ask<Answer>(address: URL, sent?: object): Promise<Answer & Failed> {
  const post = { method: 'POST', body: JSON.stringify(sent) }
  const reply = await fetch(address, { ...(sent && post), signal: AbortSignal.timeout(10_000) })
  if (!reply.ok) throw new Error(`WeChat: ${reply.status}`)
  return (await reply.json()) as Answer & Failed
}

const failed = (errcode: number | undefined) => new Error(`WeChat: error ${errcode}`)

const addressOf = (server: string, path: string, query: Record<string, string>) =>
  new URL(`${path}?${new URLSearchParams(query).toString()}`, server)

const api = 'https://api.weixin.qq.com'

export function wechatSignIn(
  { WECHAT_APP, WECHAT_APP_SECRET }: Record<'WECHAT_APP' | 'WECHAT_APP_SECRET', string>,
  server = api,
): Outside['wechat'] {
  /** Invalid, or used before. */
  const spent = [40029, 40163, 41008]
  /** Kept by us: pages load no pictures from elsewhere. */
  async function picture(address: string): Promise<string> {
    const reply = await fetch(address, { signal: AbortSignal.timeout(10_000) })
    const type = reply.headers.get('content-type') ?? ''
    return reply.ok && /^image\/(jpeg|png|webp)$/.test(type)
      ? `data:${type};base64,${Buffer.from(await reply.arrayBuffer()).toString('base64')}`
      : ''
  }
  return async code => {
    const keys = { appid: WECHAT_APP, secret: WECHAT_APP_SECRET, code, grant_type: 'authorization_code' }
    const answer = await ask<{ access_token: string; openid: string }>(addressOf(server, '/sns/oauth2/access_token', keys))
    if (spent.includes(answer.errcode!)) return
    if (answer.errcode) throw failed(answer.errcode)
    const { access_token, openid } = answer
    const who = await ask<{ nickname: string; headimgurl: string }>(
      addressOf(server, '/sns/userinfo', { access_token, openid, lang: 'zh_CN' }),
    )
    if (who.errcode) throw failed(who.errcode)
    return { openid, nickname: who.nickname, avatar: who.headimgurl && (await picture(who.headimgurl).catch(() => '')) }
  }
}

/** The number of a template, and which of its fields takes which gap of our text. */
const templates = z.record(z.string(), z.object({ id: z.string() }).catchall(z.string()))

export function wechatMessages(config: Record<'WECHAT_ACCOUNT' | 'WECHAT_ACCOUNT_SECRET' | 'WECHAT_TEMPLATES', string>, server = api) {
  const templateIds = templates.parse(parseSettings('WECHAT_TEMPLATES', config.WECHAT_TEMPLATES))
  /** No longer valid: another one has to be asked for. */
  const expired = [40001, 40014, 42001]
  /** He does not follow the account any more, or wants no such messages. */
  const unwanted = [40003, 43004, 43101]
  /** A field holds what it does not take. */
  const unfit = 47003
  let token = { text: '', until: 0 }

  /** Services that share the account get the same one, until it is about to end. */
  async function accessToken() {
    if (token.until > Date.now()) return token.text
    const keys = { grant_type: 'client_credential', appid: config.WECHAT_ACCOUNT, secret: config.WECHAT_ACCOUNT_SECRET }
    const answer = await ask<{ access_token: string; expires_in: number }>(new URL('/cgi-bin/stable_token', server), keys)
    if (answer.errcode) throw failed(answer.errcode)
    token = { text: answer.access_token, until: Date.now() + answer.expires_in * second - minute }
    return token.text
  }

  return async ({ to, template, reference }: Message) => {
    const { id, ...fields } =
      templateIds[template?.name ?? ''] ?? refuse(`微信消息未开通，服务缺少设置：WECHAT_TEMPLATES 中的 ${template?.name}`)
    const data = Object.entries(fields).map(([gap, field]) => [field, { value: fitting(field, template!.values[gap] ?? '') }])
    const message = { touser: to, template_id: id, data: Object.fromEntries(data), client_msg_id: reference }
    const send = async () => ask(addressOf(server, '/cgi-bin/message/template/send', { access_token: await accessToken() }), message)
    let { errcode } = await send()
    if (expired.includes(errcode!)) {
      token.until = 0
      errcode = (await send()).errcode
    }
    if (unwanted.includes(errcode!)) refuse('对方未关注公众号或拒收消息', { reason: 'undeliverable' })
    if (errcode === unfit) refuse('微信不接受消息的内容', { reason: 'undeliverable' })
    if (errcode) throw failed(errcode)
  }
}

/** How many characters each kind of field takes, and which it does not: a message with anything else is refused. */
const kinds: Record<string, [most: number, not?: RegExp]> = {
  thing: [20],
  const: [20],
  character_string: [32, /[^!-~]/g],
  phrase: [5, /\P{Script=Han}/gu],
  name: [10, /[^\p{Script=Han}A-Za-z]/gu],
  car_number: [8, /[^\p{Script=Han}A-Za-z\d]/gu],
}

/** The field "thing2" is of the kind "thing". */
function fitting(field: string, value: string): string {
  const [most, not] = kinds[field.replace(/\d+$/, '')] ?? [Infinity]
  return not ? value.replace(not, '').slice(0, most) : shortened(value, most)
}
