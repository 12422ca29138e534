// WeChat Pay and Alipay as their documentation describes them, on this machine and with keys of their own, for tests.
import { createCipheriv, createSign, createVerify, generateKeyPairSync, randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'
import { asMoney, Decimal } from '../../money'
import { listening } from './testing'

const keys = () =>
  generateKeyPairSync('rsa', {
    modulusLength: 2048,
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  })
const [merchant, provider, stranger] = [keys(), keys(), keys()]
/** Whether our key has signed that. */
export const isMerchants = (text: string, signature: string) =>
  createVerify('RSA-SHA256').update(text).verify(merchant.publicKey, signature, 'base64')

/** Gone with the tests. */
export function folder(): string {
  const made = mkdtempSync(join(tmpdir(), 'velmora-keys-'))
  afterAll(() => rmSync(made, { recursive: true }))
  return made
}

const keyFolder = folder()
const file = (name: string, text: string) => {
  writeFileSync(join(keyFolder, name), text)
  return join(keyFolder, name)
}
const keyFile = file('merchant.pem', merchant.privateKey)
const providersKeyFile = file('provider.pem', provider.publicKey)
/** The merchant's own, which is easily taken for the provider's. */
export const merchantsPublicKeyFile = file('merchant-public.pem', merchant.publicKey)

interface Taken {
  money: string
  state: 'waiting' | 'paid' | 'ended'
  /** The numbers under which it went back. */
  refunds: Set<string>
}

export interface StandIn {
  settings: Record<string, string>
  payments: Map<string, Taken>
  /**
   * "silent": money moves, but no answer comes. "forged": somebody else says that all is paid. "wrong": it answers about another amount.
   * "poor": the merchant has nothing to pay back with. "gone": nothing goes back to this customer any more. "certificate": WeChat Pay still signs with a certificate, not with its public key.
   * "later": its clock is ahead of ours. "another": it is another merchant's, and knows nothing of these payments.
   */
  mood: '' | 'silent' | 'forged' | 'wrong' | 'poor' | 'gone' | 'certificate' | 'later' | 'another'
  /** Why it refuses codes that end in 0. "NO_AUTH": whatever else is asked of it, too. */
  refusal: string
  /** What it posts to the service about a payment. */
  notice(number: string, forged?: boolean): { payload: string; headers: Record<string, string> }
}

type Taking = 'known' | 'refused' | Taken['state']

/** Collects from a customer's code, whose last figure says how that goes: 0 refused, 9 asks him for his password. */
function collect({ payments }: StandIn, number: string, money: string, code: string): Taking {
  if (payments.has(number)) return 'known'
  const state = code.endsWith('0') ? 'refused' : code.endsWith('9') ? 'waiting' : 'paid'
  if (state !== 'refused') payments.set(number, { money, state, refunds: new Set() })
  return state
}

interface Asked {
  method: string
  url: URL
  authorization: string
  body: string
}

async function listen(it: StandIn, answer: (asked: Asked) => { status?: number; headers?: Record<string, string>; body: string }) {
  const server = createServer(async (request, reply) => {
    const { method = '', url = '' } = request
    let body = ''
    for await (const part of request) body += part
    const response = answer({ method, url: new URL(url, 'http://it'), authorization: request.headers.authorization ?? '', body })
    if (it.mood === 'silent') return request.socket.destroy()
    reply.writeHead(response.status ?? 200, { 'Content-Type': 'application/json', ...response.headers }).end(response.body)
  })
  return `http://127.0.0.1:${await listening(server)}`
}

export async function standInForWechat(): Promise<StandIn> {
  const [mchid, secret, serial] = ['1900000001', randomBytes(16).toString('hex'), 'PUB_KEY_ID_0119']
  const cents = (money: string) => new Decimal(money).times(100).toNumber()

  function signed(body: string, forged: boolean) {
    const [timestamp, nonce] = [String(Math.floor(Date.now() / 1000) + (it.mood === 'later' ? 600 : 0)), randomBytes(16).toString('hex')]
    const { privateKey } = forged ? stranger : provider
    const signature = createSign('RSA-SHA256').update(`${timestamp}\n${nonce}\n${body}\n`).sign(privateKey, 'base64')
    const signedHeaders = {
      'Wechatpay-Timestamp': timestamp,
      'Wechatpay-Nonce': nonce,
      'Wechatpay-Serial': it.mood === 'certificate' ? '5157F09EFDC096DE15EBE81A47057A72' : serial,
      'Wechatpay-Signature': signature,
    }
    return { ...signedHeaders, 'Content-Type': 'application/json' }
  }

  function transaction(number: string) {
    const { money, state, refunds } = it.payments.get(number)!
    const trade_state = { waiting: 'USERPAYING', paid: refunds.size ? 'REFUND' : 'SUCCESS', ended: refunds.size ? 'REVOKED' : 'CLOSED' }[
      state
    ]
    const total = it.mood === 'wrong' ? 1 : cents(money)
    return { mchid, out_trade_no: number, trade_state: it.mood === 'forged' ? 'SUCCESS' : trade_state, amount: { total, currency: 'CNY' } }
  }

  type Reply = [status: number, said?: object]
  function reply({ method, url, authorization, body }: Asked): Reply {
    const credentials = Object.fromEntries([...authorization.matchAll(/(\w+)="([^"]*)"/g)].map(([, name, value]) => [name, value]))
    const text = `${method}\n${url.pathname}${url.search}\n${credentials.timestamp}\n${credentials.nonce_str}\n${body}\n`
    if (credentials.mchid !== mchid || !isMerchants(text, credentials.signature)) return [401, { code: 'SIGN_ERROR' }]
    const sent = body && JSON.parse(body)
    const number = sent.out_trade_no ?? url.pathname.split('/')[5]
    const taken = it.mood === 'another' ? undefined : it.payments.get(number)
    if (!/^[\w*|-]{6,32}$/.test(number)) return [400, { code: 'PARAM_ERROR' }]
    switch (url.pathname.replace(number, 'NUMBER')) {
      case '/v3/pay/transactions/codepay': {
        const state = collect(it, number, asMoney(new Decimal(sent.amount.total).div(100)), sent.payer.auth_code)
        if (state === 'refused') return [403, { code: it.refusal }]
        if (state === 'known') return [403, { code: 'OUT_TRADE_NO_USED' }]
        return state === 'waiting' ? [202, { code: 'USERPAYING' }] : [200, transaction(number)]
      }
      case '/v3/pay/transactions/app':
      case '/v3/pay/transactions/h5':
        if (it.refusal === 'NO_AUTH') return [403, { code: it.refusal }]
        it.payments.set(number, { money: asMoney(new Decimal(sent.amount.total).div(100)), state: 'waiting', refunds: new Set() })
        return [200, url.pathname.endsWith('app') ? { prepay_id: `wx${number}` } : { h5_url: `https://wx.tenpay.example/${number}` }]
      case '/v3/pay/transactions/out-trade-no/NUMBER':
        return taken ? [200, transaction(number)] : [404, { code: 'ORDER_NOT_EXIST' }]
      case '/v3/pay/transactions/out-trade-no/NUMBER/reverse':
      case '/v3/pay/transactions/out-trade-no/NUMBER/close':
        if (!taken) return [404, { code: 'ORDER_NOT_EXIST' }]
        if (taken.state === 'paid' && url.pathname.endsWith('close')) return [400, { code: 'ORDERPAID' }]
        if (taken.state === 'paid') taken.refunds.add('reversed')
        taken.state = 'ended'
        return url.pathname.endsWith('close') ? [204] : [200, { out_trade_no: number }]
      case '/v3/refund/domestic/refunds': {
        if (it.mood === 'poor') return [403, { code: 'NOT_ENOUGH' }]
        if (it.mood === 'gone') return [403, { code: 'USER_ACCOUNT_ABNORMAL' }]
        if (!taken) return [404, { code: 'RESOURCE_NOT_EXISTS' }]
        // It takes a while.
        const status = taken.refunds.has(sent.out_refund_no) ? 'SUCCESS' : 'PROCESSING'
        taken.refunds.add(sent.out_refund_no)
        return [200, { out_trade_no: number, out_refund_no: sent.out_refund_no, status, amount: sent.amount }]
      }
    }
    return [404, { code: 'NOT_FOUND' }]
  }

  const it: StandIn = {
    settings: {
      WECHAT_PAY_APP: 'wx0000000000000001',
      WECHAT_PAY_MERCHANT: mchid,
      WECHAT_PAY_SERIAL: '5157F09EFDC096DE15EBE81A47057A7232F1B8E1',
      WECHAT_PAY_KEY: keyFile,
      WECHAT_PAY_SECRET: secret,
      WECHAT_PAY_PUBLIC_KEY: providersKeyFile,
      WECHAT_PAY_PUBLIC_KEY_ID: serial,
    },
    payments: new Map(),
    mood: '',
    refusal: 'NOT_ENOUGH',
    notice(number, forged = false) {
      const nonce = randomBytes(6).toString('hex')
      const cipher = createCipheriv('aes-256-gcm', secret, nonce).setAAD(Buffer.from('transaction'))
      const hidden = Buffer.concat([cipher.update(JSON.stringify(transaction(number))), cipher.final(), cipher.getAuthTag()])
      const resource = { algorithm: 'AEAD_AES_256_GCM', ciphertext: hidden.toString('base64'), nonce, associated_data: 'transaction' }
      const payload = JSON.stringify({ event_type: 'TRANSACTION.SUCCESS', resource })
      return { payload, headers: signed(payload, forged) }
    },
  }
  it.settings.WECHAT_PAY_SERVER = await listen(it, asked => {
    const [status, content] = reply(asked)
    const body = content ? JSON.stringify(content) : ''
    return { status, body, headers: signed(body, it.mood === 'forged') }
  })
  return it
}

export async function standInForAlipay(): Promise<StandIn> {
  const app_id = '2021000000000001'
  const joined = (fields: Record<string, string>) =>
    Object.keys(fields)
      .sort()
      .map(name => `${name}=${fields[name]}`)
      .join('&')
  const signed = (text: string, forged: boolean) =>
    createSign('RSA-SHA256')
      .update(text)
      .sign((forged ? stranger : provider).privateKey, 'base64')

  const success = { code: '10000', msg: 'Success' }
  const failure = (sub_code: string) => ({ code: '40004', msg: 'Business Failed', sub_code })

  function trade(number: string) {
    const { money, state } = it.payments.get(number)!
    const trade_status = { waiting: 'WAIT_BUYER_PAY', paid: 'TRADE_SUCCESS', ended: 'TRADE_CLOSED' }[state]
    const total_amount = it.mood === 'wrong' ? '0.01' : money
    return { out_trade_no: number, trade_status: it.mood === 'forged' ? 'TRADE_SUCCESS' : trade_status, total_amount }
  }

  function reply(method: string, sent: Record<string, string>): object {
    const number = sent.out_trade_no!
    const taken = it.mood === 'another' ? undefined : it.payments.get(number)
    if (!/^\w{1,64}$/.test(number)) return failure('ACQ.INVALID_PARAMETER')
    if (method === 'pay') {
      const state = collect(it, number, sent.total_amount!, sent.auth_code!)
      if (state === 'refused') return failure(it.refusal)
      if (state === 'known') return failure('ACQ.TRADE_HAS_SUCCESS')
      return state === 'waiting' ? { code: '10003', msg: 'order success pay inprocess' } : { ...success, ...trade(number) }
    }
    if (method === 'wap.pay') {
      if (!sent.quit_url || !sent.time_expire) return failure('ACQ.INVALID_PARAMETER')
      it.payments.set(number, { money: sent.total_amount!, state: 'waiting', refunds: new Set() })
      return success
    }
    if (!taken) return failure('ACQ.TRADE_NOT_EXIST')
    if (method === 'query') return { ...success, ...trade(number) }
    if (method === 'cancel' || (method === 'close' && taken.state === 'waiting')) {
      if (taken.state === 'paid') taken.refunds.add('cancelled')
      taken.state = 'ended'
      return { ...success, out_trade_no: number, retry_flag: 'N' }
    }
    const refund = sent.out_request_no!
    if (method === 'refund') {
      if (it.mood === 'poor') return failure('ACQ.SELLER_BALANCE_NOT_ENOUGH')
      if (it.mood === 'gone') return failure('ACQ.TRADE_HAS_FINISHED')
      const fund_change = taken.refunds.has(refund) ? 'N' : 'Y'
      taken.refunds.add(refund)
      return { ...success, out_trade_no: number, fund_change }
    }
    if (method === 'fastpay.refund.query')
      return { ...success, out_trade_no: number, refund_status: taken.refunds.has(refund) ? 'REFUND_SUCCESS' : undefined }
    return failure('ACQ.REASON_TRADE_STATUS_INVALID')
  }

  const it: StandIn = {
    settings: { ALIPAY_APP: app_id, ALIPAY_KEY: keyFile, ALIPAY_PUBLIC_KEY: providersKeyFile },
    payments: new Map(),
    mood: '',
    refusal: 'ACQ.BUYER_BALANCE_NOT_ENOUGH',
    notice(number, forged = false) {
      const fields = { app_id, notify_type: 'trade_status_sync', charset: 'utf-8', subject: '短信 套餐+1%', ...trade(number) }
      const payload = String(new URLSearchParams({ ...fields, sign_type: 'RSA2', sign: signed(joined(fields), forged) }))
      return { payload, headers: { 'Content-Type': 'application/x-www-form-urlencoded; charset=utf-8' } }
    },
  }
  it.settings.ALIPAY_SERVER = await listen(it, ({ url, body }) => {
    const { sign, ...sent } = Object.fromEntries([...url.searchParams, ...new URLSearchParams(body)])
    const genuine = sent.app_id === app_id && isMerchants(joined(sent), sign!)
    const method = sent.method!.replace('alipay.trade.', '')
    const content = JSON.stringify(
      genuine ? reply(method, JSON.parse(sent.biz_content!)) : { code: '40002', sub_code: 'isv.invalid-signature' },
    )
    return { body: `{"${sent.method!.replaceAll('.', '_')}_response":${content},"sign":"${signed(content, it.mood === 'forged')}"}` }
  })
  return it
}
