// The lucky draw of the demo shop, and who has tried his luck.
import { LuckyDrawPrizeType, LuckyDrawType, type LuckyDrawPrizeForm } from '@velmora/contract/marketing/lucky-draw'
import { asc, isNotNull } from 'drizzle-orm'
import { draw } from '../../marketing/lucky-draw/draws'
import { allDraws } from '../../marketing/lucky-draw/prizes'
import { lucky_draw } from '../../marketing/schema'
import { users } from '../../members/schema'
import { atTime, daysAgo } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'
import { dice } from '../dice'
import { goOn } from './mall'

const { goods, service, balance, points, coupon, nothing } = LuckyDrawPrizeType

const prizes: Omit<LuckyDrawPrizeForm, 'image'>[] = [
  { type: goods, name: '香薰礼盒', probability: 200 },
  { type: service, name: '肩颈舒缓', probability: 800 },
  { type: goods, name: '护手霜', probability: 1000 },
  { type: coupon, name: '9折券', probability: 1500 },
  { type: balance, name: '', balance: '8.8', probability: 500 },
  { type: points, name: '', integral: '50', probability: 2000 },
  { type: points, name: '', integral: '10', probability: 2500 },
  { type: nothing, name: '', probability: 1500 },
]

export async function fillDraw(call: DemoCall, inside: DemoInside) {
  const { list: items } = await call('/product', { mergeAttrs: 1, limit: 1000 })
  const { list: coupons } = await call('/coupon')
  const pictures: Partial<Record<LuckyDrawPrizeType, string>> = { 3: 'box-gold', 4: 'jar-gold', 5: 'box-rose', 6: 'lotus' }
  for (const prize of prizes) {
    const item = items.find(({ name }) => name === prize.name)
    const image = item?.images[0] ?? `/static/goods/${pictures[prize.type]}.svg`
    const coupon_id = coupons.find(({ name }) => name === prize.name)?.id
    await call('/luckdraw/prize/post', { ...prize, image, product_id: item?.id, coupon_id })
  }
  await call('/luckdraw/set', {
    member_switch: 1,
    member_frequency_all: 5,
    member_frequency: 1,
    integral_switch: 1,
    integral: 20,
    integral_frequency: 3,
  })

  const { all: staff } = await call('/staff/all')
  await inside(async shop => {
    const { upTo, chance } = dice(41)
    const customers = await shop.tx.select().from(users).where(isNotNull(users.dissipate_date)).orderBy(asc(users.id)).limit(120)
    for (let days = 9; days > 0; days--) {
      for (let minutes = 620 + upTo(90); minutes < 1260; minutes += 60 + upTo(240)) {
        const { id, integral } = customers.splice(upTo(customers.length), 1)[0]!
        const then = atTime(shop, daysAgo(shop.now(), days, minutes))
        await draw(then, id, integral >= 20 && chance(0.4) ? LuckyDrawType.points : LuckyDrawType.free, upTo(allDraws))
      }
    }
    // Whoever won an item in the first days has fetched it.
    const fetched = await shop.tx.select().from(lucky_draw).where(isNotNull(lucky_draw.order_id)).orderBy(lucky_draw.id)
    for (const { order_id, created_at } of fetched.slice(0, fetched.length / 2))
      await goOn(atTime(shop, new Date(created_at.getTime() + 45 * 60_000)), order_id!, 'fetched', staff[0]!.id)
  })
}
