// The cards and coupons of the demo shop, and who bought them during the last two months.
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, inArray, isNull } from 'drizzle-orm'
import { card_items, card_types } from '../cards/schema'
import { product } from '../items/schema'
import { coupon } from '../marketing/schema'
import { giveCoupons } from '../marketing/coupons'
import { levels, users } from '../members/schema'
import type { Shop } from '../platform/shop'
import { sellCard } from '../sales/sell-card'
import { staff } from '../staff/schema'
import { dice } from './dice'
import type { DemoCall, DemoInside } from '.'

type Kind = Partial<typeof card_types.$inferInsert> & { name: string; type: number; price: Money }

/** With the services on it, and how many of each; 0 for no limit. */
const kinds: [Kind, Record<string, number>][] = [
  [{ type: 1, name: '小气泡清洁10次卡', price: '1680' }, { 深层清洁小气泡: 10 }],
  [{ type: 1, name: '肩颈养护套餐', price: '1980' }, { 肩颈舒缓: 10, 背部刮痧拔罐: 5 }],
  [{ type: 2, name: '储值1000送100', price: '1000', usable: '1100' }, {}],
  [{ type: 2, name: '储值3000送500', price: '3000', usable: '3500' }, {}],
  [{ type: 3, name: '美甲季卡', price: '980', duration: 3, duration_unit: 2 }, { 纯色美甲: 0, 卸甲护理: 0 }],
  [{ type: 4, name: '身体养护尊享卡', price: '2000', usable: '2000', discount: 80 }, {}],
  [{ type: 7, name: '舒缓任选8次卡', price: '1080', number: 8 }, { 肩颈舒缓: 0, 足部养生按摩: 0, 背部刮痧拔罐: 0 }],
]

const coupons = [
  { type: 1, name: '满200减30券', full: '200', reduce: '30', validity: 30 },
  { type: 3, name: '8.8折券', discount: 88, validity: 15 },
  { type: 4, name: '68元特价券', bargain_price: '68', product_use: 1, validity: 30 },
]

const day = 86_400_000

export async function fillCards(_: DemoCall, inside: DemoInside) {
  await inside(async shop => {
    const cards = await makeCards(shop)
    const { tx, store, now } = shop
    const made = await tx.insert(coupon).values(coupons.map(one => ({ ...one, store_id: store }))).returning()
    const members = await tx.select({ id: users.id }).from(users).where(and(eq(users.store_id, store), isNull(users.deleted_at))).orderBy(users.id)
    const sellers = await tx.select({ id: staff.id }).from(staff).where(eq(staff.store_id, store))
    const { chance, upTo, one } = dice(7)

    for (let i = 0; i < 30; i++) {
      const { id: users_id } = one(members)
      const card = one(cards)
      await sellCard(shop, {
        users_id,
        sell: { card_id: card.id, real_collect: card.price, items: [], gifts: [], coupons: [] },
        pay: [{ id: one([1, 1, 1, 2, 2, 4]), money: card.price }],
        use_balance: false,
        staffs: [{ staff_id: one(sellers).id, is_zd: 0, self: 1 }],
        created_at: new Date(now().getTime() - (29 - i) * 2 * day - upTo(day / 3)),
        info: {},
      })
      if (chance(0.5)) await giveCoupons(shop, users_id, [{ id: one(made).id, number: 1 + upTo(2) }], 'grant', 0, new Date(now().getTime() - upTo(20) * day))
    }
  })
}

async function makeCards({ tx, store }: Shop): Promise<{ id: Id; price: Money }[]> {
  const names = kinds.flatMap(([, items]) => Object.keys(items))
  const services = await tx.select({ id: product.id, name: product.name }).from(product).where(and(eq(product.store_id, store), inArray(product.name, names)))
  const [gold] = await tx.select({ id: levels.id }).from(levels).where(and(eq(levels.store_id, store), eq(levels.name, '金卡会员')))
  const made = []
  for (const [kind, items] of kinds) {
    const [card] = await tx.insert(card_types).values({ ...kind, store_id: store }).returning()
    const rows = Object.entries(items).map(([name, number]) => ({ card_id: card!.id, product_id: services.find(one => one.name === name)!.id, number, number_type: number ? 1 : 2 }))
    if (rows.length) await tx.insert(card_items).values(rows)
    made.push(card!)
  }
  await tx.insert(card_types).values({ store_id: store, type: 6, name: '金卡会员年卡', price: '698', level_id: gold!.id, duration_type: 2, duration: 365 })
  return made
}
