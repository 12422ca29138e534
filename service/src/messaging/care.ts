// What the service writes to members by itself: after a purchase, some time later, and on their birthday.
import { ConsumptionRecordType } from '@velmora/contract/codes'
import { MallOrderStatus } from '@velmora/contract/mall/orders'
import { MassSmsStatus } from '@velmora/contract/messaging/batches'
import type { BirthdayCare, CareCalls, ReturnVisit } from '@velmora/contract/messaging/care'
import { day, hour, minute } from '@velmora/contract/time'
import { and, eq, gt, inArray, isNull, lt, lte, ne, notExists, sql } from 'drizzle-orm'
import { alias, type PgColumn } from 'drizzle-orm/pg-core'
import { z } from 'zod'
import { mall_order } from '../mall/schema'
import { bornWithin } from '../members/profile/birthdays'
import { users } from '../members/schema'
import { lockStore, storeName } from '../platform/chain'
import { placeholder, prepared } from '../platform/database/prepared'
import { ownRows } from '../platform/database/rows'
import { dateText } from '../platform/dates'
import { follower } from '../platform/followers'
import { calls } from '../platform/http/calls'
import { count, days, onOff, text, typed } from '../platform/input'
import { logError } from '../platform/log'
import { inStore } from '../platform/open-shop'
import { decidedOutside } from '../platform/outside/reviews'
import { filledText } from '../platform/outside/texts'
import type { Job } from '../platform/schedule'
import { settings, store } from '../platform/schema'
import { readSetting, saveSetting } from '../platform/settings'
import type { Shop } from '../platform/shop'
import { records } from '../sales/schema'
import { writeTo } from './outgoing'

const { cardSale, counts, storedValue, paid, batch } = ConsumptionRecordType
/** What customers came for; all others only settle or correct something. */
const purchases = { [cardSale]: '办卡充值', [counts]: '扣卡消费', [storedValue]: '消费', [paid]: '消费', [batch]: '扣卡消费' }
const isPurchase = (type: ConsumptionRecordType): type is keyof typeof purchases => type in purchases

/** What a member is called whose name nobody knows: no gap may be empty. */
const nameless = '朋友'

const notified = prepared(tx =>
  tx
    .select({ name: users.name, mobile: users.mobile, balance: users.money, store: store.nickname })
    .from(store)
    .innerJoin(users, eq(users.id, placeholder('member')))
    .where(and(eq(store.id, placeholder('store')), eq(store.consume_sms_notify, 1), ne(users.mobile, '')))
    .prepare('notified'),
)

/** It only adds a row: debited here, all tills would wait for the store's credit. */
export const notifyPurchase = follower({
  name: 'SMS to the customer',
  find: async ({ tx }, { store_id, users_id, type }) =>
    users_id && isPurchase(type) ? notified(tx, { member: users_id, store: store_id }) : undefined,
  async run(shop, { type, real_collect }, [found]) {
    const { mobile, name, ...known } = found!
    const what = purchases[type as keyof typeof purchases]
    const purchase = Number(real_collect) ? `${what}${real_collect}元` : what
    await writeTo(shop, { kind: 'sms', about: '消费通知' }, [
      { to: mobile, ...filledText('purchase', { ...known, name: name || nameless, purchase }) },
    ])
  },
})

/** Does something in each store that has switched it on, for one service at a time. */
const whereOn = (name: string, key: string, run: (shop: Shop) => Promise<unknown>): Job => ({
  name,
  every: 'minute',
  async run(service) {
    const switchedOn = await service.db
      .select({ id: settings.store_id })
      .from(settings)
      .innerJoin(store, and(eq(store.id, settings.store_id), isNull(store.deleted_at)))
      .where(and(eq(settings.key, key), sql`${settings.value} ->> 'status' = '1'`))
    const alone = async (shop: Shop) => {
      await lockStore(shop.tx, shop.store)
      await run(shop)
    }
    for (const { id } of switchedOn) await inStore(service, id, name, alone).catch(error => logError(`${name} of store ${id}`, error))
  },
})

/** `greeted`: the last day on which greetings went out. */
type SavedCare = BirthdayCare & { greeted: string }
const care = 'birthday_care'
const noCare: SavedCare = {
  hour: '',
  minute: '',
  status: 2,
  content: '',
  advance: '',
  advance_hour: '',
  advance_minute: '',
  advance_content: '',
  greeted: '',
}
const readCare = (shop: Pick<Shop, 'tx' | 'store'>) => readSetting(shop, care, noCare)

export const birthdayCareOn = async (shop: Pick<Shop, 'tx' | 'store'>) => (await readCare(shop)).status

/** Switched on before a time was chosen, it is for the morning. */
export async function switchBirthdayCare(shop: Shop, status: 1 | 2) {
  const { hour } = await readCare(shop)
  await saveSetting(shop, care, { status, ...(status === 1 && !hour && { hour: '09', minute: '00' }) })
}

/** Late is fine, on the day itself; the day after nobody is greeted. */
export const greetBirthdays = whereOn('birthday greetings', care, async shop => {
  const { tx, now } = shop
  const { hour: sendHour, minute: sendMinute, greeted } = await readCare(shop)
  const today = now()
  const midnight = new Date(today.getFullYear(), today.getMonth(), today.getDate())
  if (greeted === dateText(today) || today.getTime() < midnight.getTime() + Number(sendHour) * hour + Number(sendMinute) * minute) return
  await saveSetting(shop, care, { greeted: dateText(today) })
  const born = await tx
    .select({ name: users.name, to: users.mobile })
    .from(users)
    .where(and(ownRows(shop, users), ne(users.mobile, ''), bornWithin(today, 1)))
  const store = await storeName(shop)
  const letters = born.map(({ name, to }) => ({ to, ...filledText('birthday', { store, name: name || nameless, host: store }) }))
  await writeTo(
    shop,
    { kind: 'sms', about: '生日关怀', until: new Date(midnight.getFullYear(), midnight.getMonth(), midnight.getDate() + 1) },
    letters,
  )
})

/** `seen`: bills up to then have had their visit. `asked`: what was last to be approved, and `approved` the number that it got. */
type SavedVisit = ReturnVisit & { seen: string; asked: string; approved: string }
const visit = 'return_visit'
const noVisit: SavedVisit = {
  day: 0,
  hour: 0,
  minute: 0,
  content: '',
  status: 2,
  seen: '',
  review: MassSmsStatus.approved,
  reason: '',
  asked: '',
  approved: '',
}
const visitText = async (shop: Shop, content: string) => `${await storeName(shop)}回访：${content}`

const reviewVisit = decidedOutside('自动回访', async (shop, _, { status, reason, granted }) => {
  if (status === 'approved' || status === 'refused')
    await saveSetting(shop, visit, { review: MassSmsStatus[status], reason, approved: granted })
})

/** What became due at night, or while no service ran, still goes out for so long. */
const longestDelay = 7 * day

export const visitAgain = whereOn('return visits', visit, async shop => {
  const { tx, now } = shop
  if (now().getHours() < 8 || now().getHours() >= 21) return
  const { seen, content, review, approved, ...after } = await readSetting(shop, visit, noVisit)
  if (review !== MassSmsStatus.approved) return
  const delay = after.day * day + after.hour * hour + after.minute * minute
  // A bill that is being written has its time already.
  const until = new Date(now().getTime() - Math.max(delay, minute))
  const from = new Date(Math.max(Date.parse(seen), until.getTime() - longestDelay))
  if (until <= from) return
  await saveSetting(shop, visit, { seen: until.toJSON() })
  const types = Object.keys(purchases).map(Number) as ConsumptionRecordType[]
  // Nobody is asked about goods of the online mall, or prizes, that he has not got yet.
  const waiting = (bill: PgColumn) =>
    tx
      .select({ id: mall_order.id })
      .from(mall_order)
      .where(and(eq(mall_order.record_id, bill), inArray(mall_order.order_status, [MallOrderStatus.toShip, MallOrderStatus.toWriteOff])))
  const counts = (bill: Record<'id' | 'store_id' | 'refund' | 'type', PgColumn>) =>
    and(eq(bill.store_id, shop.store), eq(bill.refund, 0), inArray(bill.type, types), notExists(waiting(bill.id)))
  // Whoever buys a card and uses it at once has two bills, and came once.
  const before = alias(records, 'before')
  const sameDay = and(eq(before.users_id, records.users_id), sql`${before.created_at}::date = ${records.created_at}::date`)
  const cameBefore = tx
    .select({ id: before.id })
    .from(before)
    .where(and(sameDay, lt(before.id, records.id), counts(before)))
  // Several visits may have become due in one night.
  const due = await tx
    .selectDistinct({ to: users.mobile })
    .from(records)
    .innerJoin(users, and(eq(users.id, records.users_id), isNull(users.deleted_at)))
    .where(and(counts(records), gt(records.created_at, from), lte(records.created_at, until), notExists(cameBefore)))
  const text = due.length ? await visitText(shop, content) : ''
  await writeTo(
    shop,
    { kind: 'sms', about: '自动回访' },
    due.map(({ to }) => ({ to, text, approved })),
  )
})

async function saveVisit(shop: Shop, sent: Omit<ReturnVisit, 'review' | 'reason'>): Promise<null> {
  const { status, content } = sent
  const was = await readSetting(shop, visit, noVisit)
  const needsReview = status === 1 && (was.asked !== content || was.review === MassSmsStatus.refused)
  await saveSetting(shop, visit, {
    ...sent,
    // Whoever was here before it was switched on hears nothing.
    ...(was.status !== 1 && { seen: shop.now().toJSON() }),
    ...(needsReview && { review: MassSmsStatus.reviewing, reason: '', asked: content, approved: '' }),
  })
  if (needsReview)
    await reviewVisit(shop, shop.store, await visitText(shop, content), {
      signature: shop.outside.signature,
      promotes: true,
      remark: '会员消费后自动回访',
    })
  return null
}

/** What the screen fills in: nothing until it has been saved. */
async function saved<T extends object>(shop: Shop, key: string, nothing: T): Promise<T | null> {
  const found = await readSetting<Partial<T>>(shop, key, {})
  return Object.keys(found).length ? { ...nothing, ...found } : null
}

const clock = (below: number) =>
  text(2)
    .pipe(z.string().regex(/^\d{1,2}$/, '请选择发送时间'))
    .refine(value => Number(value) < below, '请选择发送时间')
const kept = text(1000).optional()

export default calls<CareCalls>({
  '/birthday/care/get': {
    async run(shop) {
      const { greeted: _, ...data } = (await saved(shop, care, noCare)) ?? { greeted: '' }
      return { data: 'status' in data ? data : null }
    },
  },
  '/birthday/care/set': {
    writes: true,
    right: 'birthdayCare',
    input: z.object({
      hour: clock(24),
      minute: clock(60),
      status: onOff.default(1),
      content: kept,
      advance: kept,
      advance_hour: kept,
      advance_minute: kept,
      advance_content: kept,
    }),
    run: async (shop, sent) => (await saveSetting(shop, care, sent), null),
  },
  '/return/visit/get': {
    async run(shop) {
      const { seen: _, asked: __, approved: ___, ...data } = (await saved(shop, visit, noVisit)) ?? { seen: '', asked: '', approved: '' }
      return { data: 'status' in data ? data : null }
    },
  },
  '/return/visit/set': {
    writes: true,
    right: 'autoVisit',
    input: z.object({ day: days, hour: days, minute: count, content: typed(500, 1, '请输入回访内容'), status: onOff }),
    run: saveVisit,
  },
})
