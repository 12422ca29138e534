// What the demo shop offers those who come again: grades, coupons, cards and money off large bills.
import { CountLimit, OwnPriceKind } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { eq, isNull } from 'drizzle-orm'
import { card_coupons, card_items, card_jobs, card_prices, card_types } from '../../cards/schema'
import { product } from '../../items/schema'
import { coupon, coupon_product, full_minus } from '../../marketing/schema'
import { levels } from '../../members/schema'
import { job } from '../../staff/schema'
import type { DemoCall, DemoInside } from '../calls'

const grades = [
  { name: '银卡会员', goods_radio: 98, service_radio: 95, zd_radio: 98, money: '2000' },
  { name: '金卡会员', goods_radio: 95, service_radio: 90, zd_radio: 95, money: '8000' },
  { name: '钻石会员', goods_radio: 90, service_radio: 85, zd_radio: 90, money: '20000' },
]

const coupons: Record<string, Omit<typeof coupon.$inferInsert, 'store_id' | 'name'> & { item?: string }> = {
  满200减30券: { type: 1, full: '200', reduce: '30', validity: 60 },
  护手霜礼品券: { type: 2, item: '护手霜', validity: 30 },
  '9折券': { type: 3, discount: 90, validity: 30 },
  '9.9元特价券': { type: 4, item: '眉形设计修眉', bargain_price: '9.9', validity: 30 },
}

interface Card extends Omit<typeof card_types.$inferInsert, 'store_id' | 'name' | 'level_id'> {
  /** How often each item, 0 without limit. */
  items?: Record<string, number>
  /** What items cost that this card pays. */
  prices?: Record<string, string>
  /** What each position earns with a service from a box, and more when the customer asked for somebody. */
  jobs?: Record<string, [string, string]>
  coupons?: Record<string, number>
  level?: string
}

const cards: Record<string, Card> = {
  肩颈舒缓10次卡: { type: 1, price: '1180', items: { 肩颈舒缓: 10 }, remark: '可与家人共用' },
  补水护理10次卡: { type: 1, price: '980', items: { 基础清洁补水: 10 }, coupons: { '9.9元特价券': 1 } },
  洗剪吹12次卡: { type: 1, price: '798', items: { 洗剪吹: 12 } },
  指尖焕新套卡: { type: 1, price: '598', items: { 纯色美甲: 5, 足部养生按摩: 3 } },
  养生任选8次卡: { type: 7, price: '880', number: 8, items: { 肩颈舒缓: 1, 背部刮痧拔罐: 1, 足部养生按摩: 1 } },
  充1000送100: { type: 2, price: '1000', usable: '1100' },
  充3000送500: { type: 2, price: '3000', usable: '3500', coupons: { 满200减30券: 2, 护手霜礼品券: 1 } },
  充5000送1000: { type: 2, price: '5000', usable: '6000', level: '金卡会员', coupons: { 满200减30券: 3, '9折券': 1 } },
  护肤85折卡: { type: 4, price: '2000', usable: '2000', discount: 85, prices: { 黄金面膜护理: '288', 胶原紧致提升: '388' } },
  洗吹畅享季卡: { type: 3, price: '698', duration: 3, duration_unit: 2, items: { 洗吹造型: 0 } },
  面部护理套盒: { type: 5, price: '1280', number: 10, items: { 面部护理套盒: 10 }, jobs: { 美容师: ['25', '10'], 前台: ['5', '0'] } },
  金卡会员: { type: 6, price: '299', level: '金卡会员', duration_type: 2, duration: 365 },
}

export async function fillCards(_call: DemoCall, inside: DemoInside) {
  await inside(async ({ tx, store: store_id }) => {
    const named =
      <Row extends { id: Id; name: string }>(rows: Row[]) =>
      (name: string) =>
        rows.find(row => row.name === name)!.id
    const item = named(await tx.select({ id: product.id, name: product.name }).from(product).where(isNull(product.deleted_at)))
    const position = named(await tx.select().from(job).where(eq(job.store_id, store_id)))
    const level = named(
      await tx
        .insert(levels)
        .values(grades.map(grade => ({ ...grade, store_id, self_advance: 1 })))
        .returning(),
    )

    const made = await tx
      .insert(coupon)
      .values(Object.entries(coupons).map(([name, { item: _, ...row }]) => ({ ...row, name, store_id })))
      .returning()
    const voucher = named(made)
    await tx
      .insert(coupon_product)
      .values(Object.entries(coupons).flatMap(([name, row]) => (row.item ? { coupon_id: voucher(name), product_id: item(row.item) } : [])))

    const rows = Object.entries(cards).map(([name, { items: _, prices: __, jobs: ___, coupons: ____, level: grade, ...row }], sort) => ({
      ...row,
      name,
      store_id,
      sort,
      level_id: grade ? level(grade) : null,
    }))
    const card = named(await tx.insert(card_types).values(rows).returning())
    /** The rows that a part of every card makes. */
    const each = <Part, Row>(
      part: (card: Card) => Record<string, Part> | undefined,
      row: (card_id: Id, name: string, value: Part) => Row,
    ) =>
      Object.entries(cards).flatMap(([name, contents]) =>
        Object.entries(part(contents) ?? {}).map(([what, value]) => row(card(name), what, value)),
      )
    await tx.insert(card_items).values(
      each(
        card => card.items,
        (card_id, name, number) => ({
          card_id,
          product_id: item(name),
          number,
          number_type: number ? CountLimit.counted : CountLimit.endless,
        }),
      ),
    )
    await tx.insert(card_prices).values(
      each(
        card => card.prices,
        (card_id, name, price) => ({ card_id, product_id: item(name), type: OwnPriceKind.price, price }),
      ),
    )
    await tx.insert(card_jobs).values(
      each(
        card => card.jobs,
        (card_id, name, [money, zd_money]) => ({ card_id, job_id: position(name), money, zd_money }),
      ),
    )
    await tx.insert(card_coupons).values(
      each(
        card => card.coupons,
        (card_id, name, number) => ({ card_id, coupon_id: voucher(name), number }),
      ),
    )

    await tx.insert(full_minus).values({ store_id, full: '500', minus: '30' })
  })
}
