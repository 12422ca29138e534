// Money by way of WeChat Pay and Alipay. Each payment is written down before a provider hears of it; whatever becomes of the answer,
// he is asked about it under the number that he was given.
import { randomBytes } from 'node:crypto'
import { hour, second } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, eq, isNotNull, isNull } from 'drizzle-orm'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../../database/database'
import type { Service } from '../../http/http'
import { logError } from '../../log'
import { Refusal, refuse } from '../../shop'
import { noticePayment } from '../in-app'
import type { Charged, ChargeStatus, Outside, Payment, Provider } from '../index'
import { payment } from '../schema'
import { Declined, paymentAccounts, WrongKey, wrongAccount, type Account, type KnownPayment } from './accounts'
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
  const accountOf = async ({ payee, provider }: Pick<KnownPayment, 'payee' | 'provider'>) => (await accountsOf(payee))[provider]()

  /** Those whose answers we can read. */
  let readable = new WeakSet<Account>()

  /** The account that is to take money. Could nobody read its answers, customers would pay in vain. */
  async function takingAccount(at: Pick<KnownPayment, 'payee' | 'provider'>) {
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

  /** Nothing when the provider has heard of it before. */
  async function introduce({ id }: Payment, provider: Provider, lasts: number) {
    // Alipay takes letters, figures and this sign alone.
    const number = `${id}_${randomBytes(6).toString('hex')}`
    const [known] = await db
      .update(payment)
      .set({ provider, number, expires_at: new Date(Date.now() + lasts) })
      .where(and(eq(payment.id, id), isNull(payment.number)))
      .returning()
    return known as KnownPayment | undefined
  }
  async function find(id: Id) {
    const told = and(eq(payment.id, id), isNotNull(payment.number))
    return (await db.select().from(payment).where(told))[0] as KnownPayment | undefined
  }

  /** With `giveUp` a payment that waits is ended first. */
  async function statusOf(known: KnownPayment, giveUp = false): Promise<ChargeStatus> {
    const account = await accountOf(known)
    const expired = known.expires_at.getTime() + grace < Date.now()
    let status = await account.status(known)
    if (status === 'waiting' && (giveUp || (expired && known.kind !== 'charge'))) {
      await account.end(known)
      status = await account.status(known)
    }
    // What an earlier account took this one does not know: it goes back, or somebody hears that it does not.
    return status ?? (known.paid ? 'paid' : expired ? 'refused' : 'waiting')
  }

  /** Who gives no answer, or a doubtful one, may have taken the money all the same: he is asked again. */
  const orWaiting = ({ number }: KnownPayment, answer: Promise<ChargeStatus>): Promise<Charged> =>
    answer.then(
      status => ({ status }),
      error => {
        const declined = error instanceof Declined
        // The provider signs with another one since then: nobody else pays before that has been looked at.
        if (error instanceof WrongKey) readable = new WeakSet()
        logError(declined ? 'a charge' : `payment ${number}`, error, declined && error.customers)
        return declined ? { status: 'refused', advice: error.advice } : { status: 'waiting' }
      },
    )

  const providers: Outside['payment'] = {
    async charge(asked, authCode, title) {
      const provider = providerOf(authCode)
      const account = await takingAccount({ payee: asked.payee, provider })
      const known = await introduce(asked, provider, 0)
      return known ? orWaiting(known, account.charge(known, authCode, title)) : { status: await providers.status(asked.id) }
    },
    // Customers' own pages will say where they are: until there are such pages, nobody opens what is prepared for them.
    async order(asked, title, phone = { address: '127.0.0.1', app: false }) {
      const provider = asked.provider!
      const account = await takingAccount({ payee: asked.payee, provider })
      const known = (await introduce(asked, provider, 2 * hour)) ?? (await find(asked.id))!
      const order = await account.order(known, title, phone).catch(error => {
        if (!(error instanceof Declined && error.advice)) throw error
        logError('an order', error)
        return refuse(error.advice)
      })
      return { ...order, amount: known.money, title }
    },
    async status(id) {
      const known = await find(id)
      return known ? (await orWaiting(known, statusOf(known))).status : 'refused'
    },
    async giveBack(id) {
      const known = await find(id)
      if (!known) return 'refused'
      // What could not be paid back may have been, by hand: with the provider, or past him.
      const begun = known.refunds && known.stuck !== 'short' && known.stuck !== 'refused'
      const status = begun ? 'paid' : await statusOf(known, true)
      if (status === 'paid') return refund(known)
      await note(known, { stuck: null })
      return status
    },
  }

  const note = ({ id }: KnownPayment, changes: Partial<KnownPayment>) => db.update(payment).set(changes).where(eq(payment.id, id))

  /** A busy provider says so, too. */
  const passing = /SYSTEM|FREQUENCY|SIGN/

  /** The same number is paid back once, however often it is asked for. */
  async function refund(known: KnownPayment): Promise<ChargeStatus> {
    const attempt = known.refunds || 1
    if (!known.refunds) await note(known, { refunds: attempt })
    // Older numbers hold the other sign. Another number would be another return.
    const separator = known.number.includes('-') ? '-' : '_'
    const account = await accountOf(known)
    const answer = await account.refund(known, `${known.number}${separator}${attempt}`).catch(async error => {
      if (error instanceof Declined && !passing.test(error.message)) await note(known, { stuck: 'refused' })
      throw error
    })
    if (answer === 'closed') await note(known, { refunds: attempt + 1 })
    await note(known, { stuck: answer === 'short' || answer === 'abnormal' ? answer : null })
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
          await noticePayment(service, and(eq(payment.number, number), eq(payment.payee, payee)))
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

  return { payment: providers, routes, numbers }
}
