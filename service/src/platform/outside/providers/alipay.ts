// Alipay, for one merchant.
import { AlipaySdk } from 'alipay-sdk'
import type { ChargeStatus } from '../index'
import { chinaTime, Declined, WrongKey, type Account, type AccountConfig, type KnownPayment } from './accounts'

interface Answer {
  code: string
  /** Why it refuses. */
  subCode?: string
  outTradeNo: string
  totalAmount: string
  tradeStatus: string
  refundStatus?: string
  fundChange?: string
}

const states: Record<string, ChargeStatus> = {
  WAIT_BUYER_PAY: 'waiting',
  TRADE_SUCCESS: 'paid',
  TRADE_FINISHED: 'paid',
  TRADE_CLOSED: 'refused',
}

const succeeded = '10000'
/** The customer types his password, or Alipay does not know yet. */
const pending = ['10003', '20000']
const noSuchPayment = 'ACQ.TRADE_NOT_EXIST'
/** Refusals after which the customer may still pay, or has paid. */
const doubtful = /SYSTEM_ERROR|HAS_SUCCESS/

/** A key without its first and last line: the library knows one kind of them only. */
const keyBody = (key: string) => key.replace(/-----.*?-----/g, '').trim()

export function alipay(config: AccountConfig<'alipay'>, gateway = 'https://openapi.alipay.com/gateway.do'): Account {
  const { ALIPAY_APP: appId } = config
  const [privateKey, alipayPublicKey] = [config.ALIPAY_KEY, config.ALIPAY_PUBLIC_KEY].map(keyBody) as [string, string]
  const sdk = new AlipaySdk({ appId, gateway, privateKey, alipayPublicKey, timeout: 10_000 })
  const timestamp = () => chinaTime(new Date()).replace('T', ' ')

  async function ask(method: string, bizContent: object): Promise<Answer> {
    const answer = await sdk
      .exec(`alipay.trade.${method}`, { bizContent, timestamp: timestamp() }, { validateSign: true })
      .catch((error: Error) => {
        // An answer without a signature is a `TypeError`; a key that is none fails in another way than a wrong one.
        if (/^验签失败.*sign: '/.test(error.message) || 'opensslErrorStack' in error)
          throw new WrongKey('Alipay: ALIPAY_PUBLIC_KEY is not Alipay’s public key')
        // What follows the comma is the answer, with the customer's name. Whom it does not know it answers without a signature.
        const why = error instanceof TypeError ? 'no signature: see whether ALIPAY_APP and its keys belong together' : error.message
        throw new Error(`Alipay: ${why.split(/[,，]/)[0]}`)
      })
    return answer as unknown as Answer
  }

  const orderFields = ({ number, money }: KnownPayment, subject: string) => ({
    out_trade_no: number,
    total_amount: money,
    // It takes none of these signs.
    subject: subject.replace(/[/=&]/g, ' '),
  })

  /** The answer, if Alipay has agreed and means this payment. */
  function checked(answer: Answer, { number }: KnownPayment): Answer {
    if (answer.code !== succeeded) throw new Error(`Alipay: ${answer.subCode ?? answer.code}`)
    if (answer.outTradeNo !== number) throw new Error('Alipay answers about another payment')
    return answer
  }

  function paid(answer: Answer, payment: KnownPayment): ChargeStatus {
    if (Number(checked(answer, payment).totalAmount) !== Number(payment.money)) throw new Error('Alipay answers about another amount')
    return 'paid'
  }

  return {
    numbers: { bangdingcommercode: appId, termMercode: appId, username: '支付宝' },
    tryKey: () => ask('query', { out_trade_no: 'nobody_has_this' }),
    async charge(payment, auth_code, title) {
      const answer = await ask('pay', { ...orderFields(payment, title), scene: 'bar_code', auth_code })
      const { code, subCode = code } = answer
      if (code === succeeded) return paid(answer, payment)
      if (pending.includes(code) || doubtful.test(subCode)) return 'waiting'
      throw new Declined('Alipay', subCode, '当面付')
    },
    async order(payment, title) {
      const time_expire = chinaTime(payment.expires_at).replace('T', ' ')
      const bizContent = { ...orderFields(payment, title), product_code: 'QUICK_WAP_WAY', time_expire, quit_url: config.ADDRESS }
      return { link: sdk.pageExecute('alipay.trade.wap.pay', 'GET', { bizContent, notify_url: config.notices, timestamp: timestamp() }) }
    },
    async status(payment) {
      const answer = await ask('query', { out_trade_no: payment.number })
      if (answer.subCode === noSuchPayment) return
      const status = states[checked(answer, payment).tradeStatus]
      if (!status) throw new Error(`Alipay: ${answer.tradeStatus}`)
      return status === 'paid' ? paid(answer, payment) : status
    },
    async end(payment) {
      checked(await ask(payment.kind === 'charge' ? 'cancel' : 'close', { out_trade_no: payment.number }), payment)
    },
    async refund(payment, out_request_no) {
      const refundNumbers = { out_trade_no: payment.number, out_request_no }
      const reply = await ask('refund', { ...refundNumbers, refund_amount: payment.money })
      if (reply.subCode === 'ACQ.SELLER_BALANCE_NOT_ENOUGH') return 'short'
      if (reply.subCode) throw new Declined('Alipay', reply.subCode, '退款')
      const answer = checked(reply, payment)
      if (answer.fundChange === 'Y') return 'returned'
      // It moves no money the second time.
      const { refundStatus } = checked(await ask('fastpay.refund.query', refundNumbers), payment)
      return refundStatus === 'REFUND_SUCCESS' ? 'returned' : 'open'
    },
    noticed(_, body) {
      const notice = Object.fromEntries(new URLSearchParams(body))
      return notice.sign_type === 'RSA2' && notice.app_id === appId && sdk.checkNotifySignV2(notice) ? notice.out_trade_no : undefined
    },
  }
}
