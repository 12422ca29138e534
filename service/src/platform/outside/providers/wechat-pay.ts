// WeChat Pay, for one merchant.
import { Aes, Formatter, Rsa, Wechatpay } from 'wechatpay-axios-plugin'
import { Decimal } from '../../money'
import type { ChargeStatus } from '../index'
import { chinaTime, Declined, WrongKey, type Account, type AccountConfig, type KnownPayment } from './accounts'

interface Transaction {
  out_trade_no: string
  trade_state: string
  amount: { total: number }
}

const states: Record<string, ChargeStatus> = {
  SUCCESS: 'paid',
  NOTPAY: 'waiting',
  USERPAYING: 'waiting',
  REFUND: 'returned',
  REVOKED: 'returned',
  CLOSED: 'refused',
  PAYERROR: 'refused',
}

const cents = (money: string) => new Decimal(money).times(100).toNumber()

/** Refusals after which the customer may still pay, or has paid. */
const doubtful = /USERPAYING|PAID|USED|SYSTEM|BANK|LIMIT/

/** What the library says of an answer that another key has signed, or that seems too old or yet to come. */
const wrongKeys: Record<string, string> = {
  EV3_RES_HEADER_PLATFORM_SERIAL:
    'it does not use WECHAT_PAY_PUBLIC_KEY_ID: the switch to the public key has to be finished on its merchants’ page',
  EV3_RES_HEADER_SIGNATURE_DIGEST: 'WECHAT_PAY_PUBLIC_KEY is not its public key',
  EV3_RES_HEADER_TIMESTAMP_OFFSET: 'the clock of this machine is wrong by more than five minutes',
}

class Refused extends Error {
  /** `reason` is the provider's own name for it. */
  constructor(readonly reason: string) {
    super(`WeChat Pay refuses: ${reason}`)
  }
}

export function wechatPay(config: AccountConfig<'wechat'>, server = 'https://api.mch.weixin.qq.com'): Account {
  const { WECHAT_PAY_APP: appid, WECHAT_PAY_MERCHANT: mchid, WECHAT_PAY_PUBLIC_KEY_ID: publicKeyId } = config
  const privateKey = Rsa.from(config.WECHAT_PAY_KEY, 'private')
  const publicKey = Rsa.from(config.WECHAT_PAY_PUBLIC_KEY, 'public')
  const api = new Wechatpay({
    mchid,
    serial: config.WECHAT_PAY_SERIAL,
    privateKey: config.WECHAT_PAY_KEY,
    certs: { [publicKeyId]: publicKey },
    baseURL: server,
    timeout: 10_000,
    headers: { 'Wechatpay-Serial': publicKeyId },
  })

  /** The library checks who has signed the answer. Its errors hold our keys: only their words go on. */
  async function ask<Answer>(path: string, body?: object, options?: object): Promise<Answer> {
    const call = api.chain(`v3/${path}`)
    try {
      const { data } = await (body
        ? call.post<unknown, { data: Answer }>(body)
        : call.get<unknown, { data: Answer }>({ params: { mchid }, ...options }))
      return data
    } catch (error) {
      const {
        message,
        code = message,
        response,
      } = error as Error & { code?: string; response?: { status: number; data?: { code?: string } } }
      const reason = response && response.status >= 400 ? response.data?.code : undefined
      if (reason) throw new Refused(reason)
      throw wrongKeys[code] ? new WrongKey(`WeChat Pay: ${wrongKeys[code]}`) : new Error(`WeChat Pay: ${code}`)
    }
  }

  const decline = (product: string) => (error: unknown) => {
    throw error instanceof Refused ? new Declined('WeChat Pay', error.reason, product) : error
  }

  const pathOf = ({ number }: Pick<KnownPayment, 'number'>) => `pay/transactions/out-trade-no/${number}`
  const orderFields = ({ money, number }: KnownPayment, description: string) => ({
    appid,
    mchid,
    description,
    out_trade_no: number,
    amount: { total: cents(money), currency: 'CNY' },
  })

  /** Of what nobody has paid it names no amount. */
  function check(transaction: Pick<Transaction, 'out_trade_no' | 'amount'>, { number, money }: KnownPayment, paid = true) {
    const same = transaction.out_trade_no === number && (!paid || transaction.amount.total === cents(money))
    if (!same) throw new Error('WeChat Pay answers about another payment')
  }

  function stateOf(transaction: Transaction, payment: KnownPayment): ChargeStatus {
    const status = states[transaction.trade_state]
    if (!status) throw new Error(`WeChat Pay: ${transaction.trade_state}`)
    check(transaction, payment, status === 'paid')
    return status
  }

  return {
    numbers: { bangdingcommercode: mchid, termMercode: appid, username: '微信支付' },
    // Of an answer that it takes for a failure the library does not check who has signed it.
    tryKey: () => ask(pathOf({ number: 'nobody_has_this' }), undefined, { validateStatus: () => true }),
    async charge(payment, auth_code, title) {
      const order = { ...orderFields(payment, title), payer: { auth_code }, scene_info: { store_info: { out_id: String(payment.payee) } } }
      try {
        const transaction = await ask<Transaction>('pay/transactions/codepay', order)
        return transaction.trade_state ? stateOf(transaction, payment) : 'waiting'
      } catch (error) {
        if (error instanceof Refused && doubtful.test(error.reason)) return 'waiting'
        return decline('付款码支付')(error)
      }
    },
    async order(payment, title, phone) {
      const order = { ...orderFields(payment, title), time_expire: `${chinaTime(payment.expires_at)}+08:00`, notify_url: config.notices }
      if (!phone.app) {
        const scene_info = { payer_client_ip: phone.address, h5_info: { type: 'Wap' } }
        const { h5_url } = await ask<{ h5_url: string }>('pay/transactions/h5', { ...order, scene_info }).catch(decline('H5支付'))
        return { link: h5_url }
      }
      const { prepay_id: prepayId } = await ask<{ prepay_id: string }>('pay/transactions/app', order).catch(decline('APP支付'))
      const [timeStamp, nonceStr] = [String(Formatter.timestamp()), Formatter.nonce()]
      const sign = Rsa.sign(Formatter.joinedByLineFeed(appid, timeStamp, nonceStr, prepayId), privateKey)
      return { wechat: { partnerId: mchid, prepayId, nonceStr, timeStamp, package: 'Sign=WXPay', sign } }
    },
    async status(payment) {
      try {
        return stateOf(await ask<Transaction>(pathOf(payment)), payment)
      } catch (error) {
        if (error instanceof Refused && /^ORDER_?NOT_?EXIST$/.test(error.reason)) return
        throw error
      }
    },
    async end(payment) {
      const byCode = payment.kind === 'charge'
      await ask(`${pathOf(payment)}/${byCode ? 'reverse' : 'close'}`, byCode ? { appid, mchid } : { mchid })
    },
    async refund(payment, out_refund_no) {
      const total = cents(payment.money)
      const order = { out_trade_no: payment.number, out_refund_no, amount: { refund: total, total, currency: 'CNY' } }
      try {
        const answer = await ask<Pick<Transaction, 'out_trade_no' | 'amount'> & { status: string }>('refund/domestic/refunds', order)
        check(answer, payment)
        return ({ SUCCESS: 'returned', CLOSED: 'closed', ABNORMAL: 'abnormal' } as const)[answer.status] ?? 'open'
      } catch (error) {
        if (error instanceof Refused && /^NOT_?ENOUGH$/.test(error.reason)) return 'short'
        return decline('退款')(error)
      }
    },
    noticed(headers, body) {
      const [timestamp, nonce, serial, signature] = ['timestamp', 'nonce', 'serial', 'signature'].map(name =>
        String(headers[`wechatpay-${name}`]),
      )
      const fresh = Math.abs(Formatter.timestamp() - Number(timestamp)) < 300
      const signed = serial === publicKeyId && Rsa.verify(Formatter.response(timestamp!, nonce!, body), signature!, publicKey)
      if (!fresh || !signed) return
      const { ciphertext, nonce: iv, associated_data } = JSON.parse(body).resource
      const transaction: Transaction = JSON.parse(Aes.AesGcm.decrypt(ciphertext, config.WECHAT_PAY_SECRET, iv, associated_data))
      return transaction.out_trade_no
    },
  }
}
