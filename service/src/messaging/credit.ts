// SMS that stores buy in packages, and what becomes of them.
import type { SmsCreditCalls, SmsCreditLogRow, SmsOrderForm, SmsPackage } from '@velmora/contract/messaging/credit'
import type { Flag, Id, PageQuery } from '@velmora/contract/wire'
import { and, desc, eq, gte, sql } from 'drizzle-orm'
import { z } from 'zod'
import { timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { id, money, page, text, units } from '../platform/input'
import { asMoney, Decimal } from '../platform/money'
import { inAppPayment } from '../platform/outside/in-app'
import { readSetting } from '../platform/settings'
import { refuse, type Shop, type Steps } from '../platform/shop'
import { sms_credit, sms_log, sms_order } from './schema'

const sold = [
  ['0.09', 500],
  ['0.08', 1000],
  ['0.07', 5000],
  ['0.06', 10_000],
  ['0.05', 50_000],
] as const

const packages: SmsPackage[] = sold.map(([price, number], place) => ({
  id: place + 1,
  name: `短信套餐${number}条`,
  number,
  price,
  total: asMoney(new Decimal(price).times(number)),
}))

type Books = Pick<Shop, 'tx' | 'store' | 'now'>

export async function smsCredit({ tx, store }: Pick<Shop, 'tx' | 'store'>): Promise<number> {
  const [found] = await tx.select({ number: sms_credit.number }).from(sms_credit).where(eq(sms_credit.store_id, store))
  return found?.number ?? 0
}

/** What is left, until the end of the transaction. */
export async function lockCredit({ tx, store }: Books): Promise<number> {
  const [found] = await tx.select({ number: sms_credit.number }).from(sms_credit).where(eq(sms_credit.store_id, store)).for('no key update')
  return found?.number ?? 0
}

/** Whether stores buy SMS here: whoever runs the service may sell them in another way. */
export const sellsSms = async ({ tx }: Pick<Shop, 'tx'>): Promise<Flag> =>
  (await readSetting({ tx, store: 0 }, 'sms', { buy_sms: 1 as Flag })).buy_sms

export async function addCredit({ tx, store, now }: Books, number: number, remarks: string) {
  await tx
    .insert(sms_credit)
    .values({ store_id: store, number })
    .onConflictDoUpdate({ target: sms_credit.store_id, set: { number: sql`${sms_credit.number} + excluded.number` } })
  await tx.insert(sms_log).values({ store_id: store, number, remarks, created_at: now() })
}

/** Answers whether there was enough. */
export async function spendCredit({ tx, store, now }: Books, number: number, remarks: string): Promise<boolean> {
  if (!number) return true
  const spent = await tx
    .update(sms_credit)
    .set({ number: sql`${sms_credit.number} - ${number}::int` })
    .where(and(eq(sms_credit.store_id, store), gte(sms_credit.number, number)))
    .returning({ number: sms_credit.number })
  if (spent.length) await tx.insert(sms_log).values({ store_id: store, number: -number, remarks, created_at: now() })
  return spent.length > 0
}

/** A store that closes leaves its chain what it has paid for. */
export async function handOnCredit(closed: Books, store: Id) {
  const left = await lockCredit(closed)
  if (left <= 0) return
  await spendCredit(closed, left, '店铺已删除')
  await addCredit({ ...closed, store }, left, '已删除店铺的余量转入')
}

/** Says why something could not be sent that had not been paid: once, until something else happens to the credit. */
export async function noteUnsent({ tx, store, now }: Books, remarks: string) {
  const [last] = await tx
    .select({ remarks: sms_log.remarks })
    .from(sms_log)
    .where(eq(sms_log.store_id, store))
    .orderBy(desc(sms_log.id))
    .limit(1)
  if (last?.remarks !== remarks) await tx.insert(sms_log).values({ store_id: store, number: 0, remarks, created_at: now() })
}

const payForSms = inAppPayment('sms', async (books, id) => {
  const [order] = await books.tx.update(sms_order).set({ paid_at: books.now() }).where(eq(sms_order.id, id)).returning()
  await addCredit(books, order!.number, `购买${order!.name}`)
})

async function orderSms(steps: Steps, { type: provider, ...sent }: SmsOrderForm) {
  const { name, number, total } = packages.find(({ id }) => id === sent.sms_setmeal_id) ?? refuse('请选择短信套餐')
  if (total !== sent.sms_setmeal_price || number !== sent.sms_setmeal_number) refuse('套餐已变动，请重新打开')
  const id = await steps.transact(async shop => {
    const { tx, store, admin, now } = shop
    if (!(await sellsSms(shop))) refuse('请联系客服购买短信')
    const order = { store_id: store, admin_id: admin.id, name, number, money: total, created_at: now() }
    const [made] = await tx.insert(sms_order).values(order).returning({ id: sms_order.id })
    return made!.id
  })
  return payForSms(steps, { id, money: total, provider, title: name })
}

async function creditLog({ tx, store }: Shop, { page = 1, limit = 30 }: PageQuery): Promise<SmsCreditLogRow[]> {
  const rows = await tx
    .select()
    .from(sms_log)
    .where(eq(sms_log.store_id, store))
    .orderBy(desc(sms_log.id))
    .limit(limit)
    .offset((page - 1) * limit)
  return rows.map(({ id, remarks, number, created_at }) => ({
    id,
    remarks,
    type: number > 0 ? 1 : 2,
    number: Math.abs(number),
    created_at: timeText(created_at),
  }))
}

const form = z.object({
  sms_setmeal_id: id,
  sms_setmeal_name: text(50).optional(),
  sms_setmeal_price: money,
  sms_setmeal_number: units,
  type: z.enum(['wechat', 'alipay']),
})

export default calls<SmsCreditCalls>({
  '/sms/setmeal/all': { run: () => ({ list: packages }) },
  '/createSmsOrder': { writes: true, right: 'messageSetting', input: form, steps: orderSms },
  '/sms/log': { input: z.object(page), run: creditLog },
})
