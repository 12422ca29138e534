// Money by way of WeChat Pay and Alipay. Each payment is written down before a provider hears of it; whatever becomes of the answer,
// he is asked about it under the number that he was given.
import { randomBytes } from 'node:crypto'
import { hour, second } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, eq } from 'drizzle-orm'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../../database/database'
import type { Service } from '../../http/http'
import { logError } from '../../log'
import { Refusal, refuse } from '../../shop'
import { noticePayment } from '../in-app'
import type { Charged, ChargeStatus, Outside, Provider } from '../index'
import { provider_payment } from '../schema'
import { Declined, paymentAccounts, WrongKey, wrongAccount, type Account, type Payment } from './accounts'
import type { Settings } from './provider'

/** A customer's code says by its first figures whose it is. */
const providerOf = (code: string): Provider =>
  /^1[0-5]\d{16}$/.test(code) ? 'wechat' : /^(2[5-9]|30)\d{14,22}$/.test(code) ? 'alipay' : refuse('请扫描微信或支付宝的付款码')

/** What is on its way may reach a provider so much later. */
const grace = 30 * second

const unlessRefused = (error: unknown) => {
  if (!(error instanceof Refusal)) throw error
}

export function payments(db: Database, settings: Settings): Pick<Outside, 'payment' | 'routes'> & Pick<Outside['merchants'], 'numbers'> {
  const accountsOf = paymentAccounts(settings)
  const accountOf = async ({ payee, provider }: Pick<Payment, 'payee' | 'provider'>) => (await accountsOf(payee))[provider]()

  /** Those whose answers we can read. */
  let readable = new WeakSet<Account>()

  /** The account that is to take money. Could nobody read its answers, customers would pay in vain. */
  async function takingAccount(at: Pick<Payment, 'payee' | 'provider'>) {
    const account = await accountOf(at)
    if (readable.has(account)) return account
    try {
      await account.tryKey()
      readable.add(account)
    } catch (error) {
      logError(at.payee ? `the account of store ${at.payee}` : 'the account of the service', error)
      if (error instanceof WrongKey) refuse(wrongAccount)
    }
    return account
  }

  /** Nothing when it has begun before. */
  async function begin(payment: Omit<typeof provider_payment.$inferInsert, 'number' | 'expires_at'>, lasts: number) {
    // Alipay takes letters, figures and this sign alone.
    const number = `${payment.reference}_${randomBytes(6).toString('hex')}`.replaceAll('-', '_')
    const row = { ...payment, number, expires_at: new Date(Date.now() + lasts) }
    return (await db.insert(provider_payment).values(row).onConflictDoNothing().returning())[0]
  }
  const find = async (reference: string) => (await db.select().from(provider_payment).where(eq(provider_payment.reference, reference)))[0]

  /** With `giveUp` a payment that waits is ended first. */
  async function statusOf(payment: Payment, giveUp = false): Promise<ChargeStatus> {
    const account = await accountOf(payment)
    const expired = payment.expires_at.getTime() + grace < Date.now()
    let status = await account.status(payment)
    if (status === 'waiting' && (giveUp || (expired && !payment.by_code))) {
      await account.end(payment)
      status = await account.status(payment)
    }
    return status ?? (expired ? 'refused' : 'waiting')
  }

  /** Who gives no answer, or a doubtful one, may have taken the money all the same: he is asked again. */
  const orWaiting = (payment: Payment, answer: Promise<ChargeStatus>): Promise<Charged> =>
    answer.then(
      status => ({ status }),
      error => {
        const declined = error instanceof Declined
        // The provider signs with another one since then: nobody else pays before that has been looked at.
        if (error instanceof WrongKey) readable = new WeakSet()
        logError(declined ? 'a charge' : `payment ${payment.number}`, error)
        return declined ? { status: 'refused', advice: error.advice } : { status: 'waiting' }
      },
    )

  const payment: Outside['payment'] = {
    async charge({ store_id, payee }, reference, authCode, money, title) {
      const provider = providerOf(authCode)
      const account = await takingAccount({ payee, provider })
      const made = await begin({ reference, store_id, payee, provider, money, by_code: true }, 0)
      return made ? orWaiting(made, account.charge(made, authCode, title)) : { status: await payment.status(payee, reference) }
    },
    // Customers' own pages will say where they are: until there are such pages, nobody opens what is prepared for them.
    async order({ store_id, payee }, reference, provider, money, title, phone = { address: '127.0.0.1', app: false }) {
      const account = await takingAccount({ payee, provider })
      const made = await begin({ reference, store_id, payee, provider, money, by_code: false }, 2 * hour)
      const order = await account.order(made ?? (await find(reference))!, title, phone).catch(error => {
        if (!(error instanceof Declined && error.advice)) throw error
        logError('an order', error)
        return refuse(error.advice)
      })
      return { ...order, amount: money, title }
    },
    async status(_, reference) {
      const found = await find(reference)
      return found ? (await orWaiting(found, statusOf(found))).status : 'refused'
    },
    async giveBack(_, reference) {
      const found = await find(reference)
      if (!found) return 'refused'
      // What could not be paid back may have been, by hand: with the provider, or past him.
      const begun = found.refunds && found.stuck !== 'short' && found.stuck !== 'refused'
      const status = begun ? 'paid' : await statusOf(found, true)
      if (status === 'paid') return refund(found)
      await setStuck(found, null)
      return status
    },
  }

  async function setStuck({ reference, stuck: known }: Payment, stuck: Payment['stuck']) {
    if (stuck !== known) await db.update(provider_payment).set({ stuck }).where(eq(provider_payment.reference, reference))
  }

  /** A busy provider says so, too. */
  const passing = /SYSTEM|FREQUENCY|SIGN/

  /** The same number is paid back once, however often it is asked for. */
  async function refund(payment: Payment): Promise<ChargeStatus> {
    const attempt = payment.refunds || 1
    const saveAttempt = (refunds: number) =>
      db.update(provider_payment).set({ refunds }).where(eq(provider_payment.reference, payment.reference))
    if (!payment.refunds) await saveAttempt(attempt)
    // Older numbers hold the other sign. Another number would be another return.
    const separator = payment.number.includes('-') ? '-' : '_'
    const account = await accountOf(payment)
    const answer = await account.refund(payment, `${payment.number}${separator}${attempt}`).catch(async error => {
      if (error instanceof Declined && !passing.test(error.message)) await setStuck(payment, 'refused')
      throw error
    })
    if (answer === 'closed') await saveAttempt(attempt + 1)
    await setStuck(payment, answer === 'short' || answer === 'abnormal' ? answer : null)
    return answer === 'returned' ? 'returned' : 'paid'
  }

  /** Anybody can write here: only what the provider has signed is heard, and then he is asked himself. */
  function routes(http: FastifyInstance, service: Service) {
    http.register(async notices => {
      notices.removeAllContentTypeParsers()
      notices.addContentTypeParser('*', { parseAs: 'string' }, (_, body, done) => done(null, body))
      notices.setErrorHandler((error, _, reply) => {
        // Who is told of a failure tells it again.
        const { statusCode = error instanceof Refusal ? 404 : 500 } = error as { statusCode?: number }
        if (statusCode >= 500) logError('a notice of a payment', error)
        return reply.code(statusCode).send('fail')
      })
      type Notice = { Params: { payee: string }; Body: string }
      for (const provider of ['wechat', 'alipay'] as const) {
        notices.post<Notice>(`/api/notices/${provider}/:payee(^\\d{1,15}$)`, async ({ params, headers, body }, reply) => {
          const payee = Number(params.payee)
          const number = (await accountOf({ provider, payee })).noticed(headers, body)
          if (!number) return reply.code(401).send('fail')
          const [found] = await db
            .select()
            .from(provider_payment)
            .where(and(eq(provider_payment.number, number), eq(provider_payment.payee, payee)))
          if (found) await noticePayment(service, found.reference)
          return 'success'
        })
      }
    })
  }

  /** None until a store's keys have been put in place. */
  async function numbers(store: Id) {
    const accounts = await accountsOf(store).catch(unlessRefused)
    const open = await Promise.all(Object.values(accounts ?? {}).map(account => account().catch(unlessRefused)))
    return { numbers: open.flatMap(account => account?.numbers ?? []), codes: [] }
  }

  return { payment, routes, numbers }
}
