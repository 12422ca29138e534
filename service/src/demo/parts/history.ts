// Two months of business in the demo shop: who comes when.
import { CardKind } from '@velmora/contract/codes'
import { day, minute } from '@velmora/contract/time'
import { and, eq, gt, isNull } from 'drizzle-orm'
import { countCard } from '../../built-in'
import { card_items, card_types } from '../../cards/schema'
import { product, product_class } from '../../items/schema'
import { coupon } from '../../marketing/schema'
import { users, users_card, users_card_product } from '../../members/schema'
import { admin, store } from '../../platform/schema'
import type { SignedIn } from '../../platform/shop'
import { staff } from '../../staff/schema'
import { stock, supplier } from '../../stock/schema'
import { atTime, daysAgo, demoDays, firstDay } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'
import { dice } from '../dice'
import { crafts, visits, type Customer, type Visit } from '../visits'

/** How many come on each day of the week, from Sunday on, and at which hours. */
const crowd = [15, 7, 8, 9, 9, 12, 17]
const hours = [10, 10, 11, 11, 11, 12, 13, 14, 14, 15, 15, 15, 16, 16, 16, 16, 17, 17, 17, 17, 18, 18, 18, 19, 19, 20]

export async function fillHistory(_call: DemoCall, inside: DemoInside) {
  const found = await inside(look)
  let turn = 0
  for (const today of twoMonths(found)) {
    const admin = found.operators[turn++ % found.operators.length]!
    // Side by side in one transaction, so that their questions travel together.
    await inside(shop => Promise.all(today.map(visit => happen({ ...shop, admin }, visit))))
  }
}

async function happen(shop: SignedIn, visit: Visit) {
  for (const { time, run } of visit) await run(atTime(shop, time))
}

export type Found = Awaited<ReturnType<typeof look>>

/** What the shop has, and what its members hold. */
export async function look({ tx, store: head, now }: SignedIn) {
  const { id, name, type, price, cost, integral } = product
  const [branch] = await tx.select({ id: store.id }).from(store).where(eq(store.parent_id, head))
  return {
    now: now(),
    branch: branch!.id,
    items: await tx
      .select({ id, name, type, price, cost, integral, kind: product_class.name, stock: stock.stock })
      .from(product)
      .innerJoin(product_class, eq(product_class.id, product.class_id))
      .leftJoin(stock, eq(stock.product_id, id))
      .where(isNull(product.deleted_at))
      .orderBy(id),
    suppliers: await tx.select().from(supplier).orderBy(supplier.id),
    operators: await tx.select().from(admin).where(eq(admin.is_admin, 0)),
    staff: await tx.select({ id: staff.id, name: staff.name }).from(staff),
    cards: await tx.select().from(card_types).where(gt(card_types.store_id, 0)),
    contents: await tx.select().from(card_items),
    coupons: await tx.select().from(coupon),
    members: await tx.select().from(users).orderBy(users.id),
    counts: await tx
      .select({ users_id: users_card.users_id, item: users_card_product.product_id, left: users_card_product.number })
      .from(users_card_product)
      .innerJoin(users_card, and(eq(users_card.id, users_card_product.users_card_id), eq(users_card.card_type, countCard))),
  }
}

/** The visits of each day, up to this moment. */
export function* twoMonths(found: Found): Generator<Visit[]> {
  const { now, members, counts } = found
  const chances = dice(62)
  const { chance, upTo, oneOf } = chances
  const { walkIn, atBranch, comeBy, deliver } = visits(found, chances)

  const begin = firstDay(now)
  const customers = members
    .filter(
      ({ created_at, dissipate_date }) => created_at >= begin || (dissipate_date && dissipate_date > new Date(begin.getTime() - 45 * day)),
    )
    .map(({ id, created_at, dissipate_date, integral, money, arrears }): Customer => {
      const cards = counts.filter(count => count.users_id === id).map(({ item, left }) => ({ kind: CardKind.count, items: [item], left }))
      return {
        id,
        joined: created_at,
        seen: dissipate_date ?? created_at,
        craft: Object.keys(crafts)[id % 4]!,
        points: integral,
        value: Number(money),
        owes: Number(arrears),
        cards,
        fresh: !dissipate_date,
        coupons: 0,
      }
    })

  /** Whoever has just joined, somebody who is no member, or a member who has not been here for some days. */
  const next = (time: Date): Customer | undefined => {
    const here = customers.filter(({ joined }) => joined.getTime() < time.getTime() - 20 * minute)
    const fresh = here.find(({ fresh, joined }) => fresh && joined.getTime() > time.getTime() - day)
    if (fresh || chance(0.22)) return fresh
    const some = [oneOf(here), oneOf(here), oneOf(here)].filter(({ seen }) => seen.getTime() < time.getTime() - 4 * day)
    return some.sort((a, b) => a.seen.getTime() - b.seen.getTime())[0]
  }

  for (let ago = demoDays; ago >= 0; ago--) {
    const weekday = daysAgo(now, ago).getDay()
    const bills = crowd[weekday]! - 2 + upTo(5)
    const time = () => new Date(daysAgo(now, ago, oneOf(hours) * 60 - 20 + upTo(60)).getTime() + upTo(60_000))
    const times = Array.from({ length: bills }, time).sort((a, b) => a.getTime() - b.getTime())
    const today = times.map(time => {
      const who = next(time)
      return who ? comeBy(who, time) : walkIn(time)
    })
    // Somebody always comes before work.
    today.unshift(walkIn(daysAgo(now, ago, 585 + upTo(60))))
    today.push(...Array.from({ length: 1 + upTo(3) }, () => atBranch(time())))
    if (weekday === 1) today.unshift(deliver(daysAgo(now, ago, 590)))
    yield today.map(visit => visit.filter(({ time }) => time <= now))
  }
}
