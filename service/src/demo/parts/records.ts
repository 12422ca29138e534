// What members did elsewhere: in the branch, and at the till that the shop had before.
import { day, minute } from '@velmora/contract/time'
import { and, asc, eq, isNotNull, lt } from 'drizzle-orm'
import { product } from '../../items/schema'
import { users } from '../../members/schema'
import { store } from '../../platform/schema'
import type { SignedIn } from '../../platform/shop'
import { imported_records } from '../../reports/schema'
import { atTime, daysAgo } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'
import { pay, servedLine } from '../counter'
import { dice } from '../dice'

const services = ['洗剪吹', '肩颈舒缓', '补水护理', '美甲']

export async function fillRecords(_call: DemoCall, inside: DemoInside) {
  await inside(atBranch)
  await inside(fillImported)
}

/** Some who had not come for a week went to the branch. */
async function atBranch(shop: SignedIn) {
  const { tx, now } = shop
  const { upTo, oneOf } = dice(21)
  const [branch] = await tx.select().from(store).where(eq(store.parent_id, shop.store))
  const members = await tx
    .select({ id: users.id })
    .from(users)
    .where(and(isNotNull(users.dissipate_date), lt(users.dissipate_date, new Date(now().getTime() - 7 * day))))
    .orderBy(asc(users.id))
    .limit(6)
  const items = await tx.select({ id: product.id }).from(product).where(eq(product.type, 2)).orderBy(product.id)
  for (const [turn, { id: users_id }] of members.entries()) {
    const then = atTime({ ...shop, store: branch!.id }, daysAgo(now(), members.length - turn, 660 + upTo(400)))
    await pay(then, { users_id, lines: [servedLine(oneOf(items).id, [])], purse: { methods: [oneOf([1, 2, 4])] } })
  }
}

type Imported = typeof imported_records.$inferInsert

/** The old till ran on beside the new one until all its cards were used up. */
async function fillImported({ tx, store: store_id, now }: SignedIn) {
  const { chance, upTo, oneOf } = dice(109)
  const customers = await tx
    .select({ name: users.name, mobile: users.mobile, car_number: users.car_number })
    .from(users)
    .where(eq(users.store_id, store_id))
    .orderBy(users.id)
    .limit(25)
  const rows = Array.from({ length: 90 }, (_, turn): Imported => {
    const created_at = new Date(daysAgo(now(), 118 - Math.floor((turn * 4) / 3), 600).getTime() + upTo(10 * 60) * minute)
    const { name, mobile, car_number } = oneOf(customers)
    const who = { store_id, name, mobile, car_number, account_car_number: car_number, created_at }
    const title = oneOf(services)
    const price = `${60 + upTo(12) * 10}.00`
    if (chance(0.3)) {
      const kind = chance(0.5) ? 0 : 2
      if (chance(0.5)) return { ...who, kind, card_type: 1, money: '800.00', items: [{ title, price, number: 10, left: 10 }] }
      return { ...who, kind, card_type: 2, money: '1000.00', send_money: '100.00', balance: `${1100 + upTo(9) * 50}.00` }
    }
    const bill = { ...who, kind: 1, remark: chance(0.2) ? '老系统导入' : '' }
    if (chance(0.25)) return { ...bill, money: price, items: [{ title, price, number: 1, left: 0 }] }
    if (chance(0.5)) return { ...bill, card_type: 1, money: price, items: [{ title, price, number: 1, left: upTo(9) }] }
    return { ...bill, card_type: 2, money: price, balance: `${upTo(20) * 50}.00`, items: [{ title, price, number: 1, left: 0 }] }
  })
  await tx.insert(imported_records).values(rows.filter(({ created_at }) => created_at! <= now()))
}
