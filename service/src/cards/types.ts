// The catalogue of cards that a store sells. A card type is made, shown and given up, never changed.
import {
  durationUnits,
  type CardDurationUnit,
  type CardItem,
  type CardType,
  type CardTypeCalls,
  type CardTypeDetail,
  type CardTypeForm,
} from '@velmora/contract/cards/types'
import { CardKind, CountLimit, GradeTerm, OwnPriceKind } from '@velmora/contract/codes'
import type { Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, asc, eq, inArray, isNull, ne, sql } from 'drizzle-orm'
import { z } from 'zod'
import { onSale } from '../items/catalogue'
import { firstImage, product } from '../items/schema'
import { coupon } from '../marketing/schema'
import { levels } from '../members/schema'
import { pageOf } from '../platform/database/lists'
import { checkRow, idsOf, ownRows } from '../platform/database/rows'
import { visible } from '../platform/database/visible'
import { calls, type Read } from '../platform/http/calls'
import {
  code,
  count,
  days,
  filled,
  id,
  json,
  lines,
  maybe,
  money,
  oneOf,
  oneOrTwo,
  optionalId,
  orNull,
  page,
  text,
  units,
} from '../platform/input'
import { notFound, refuse, type Shop } from '../platform/shop'
import { job } from '../staff/schema'
import { card_coupons, card_items, card_jobs, card_prices, card_types } from './schema'

/** What this store sells today; what is built in is no part of it. */
const inCatalogue = (shop: Shop) => and(ne(card_types.store_id, 0), ownRows(shop, card_types, 'card'))

const selectCardTypes = ({ tx }: Shop) =>
  tx
    .select({ card: card_types, level: { id: levels.id, name: levels.name } })
    .from(card_types)
    .leftJoin(levels, and(eq(levels.id, card_types.level_id), isNull(levels.deleted_at)))

function recordOf({ card, level }: Awaited<ReturnType<typeof selectCardTypes>>[number]) {
  const { store_id: _, created_at: __, deleted_at: ___, ...fields } = card
  const duration_unit_name = durationUnits[card.duration_unit as CardDurationUnit]
  return { ...fields, level_id: level?.id ?? null, level: level ?? {}, duration_unit_name } as CardTypeDetail['info']
}

const item = {
  id: product.id,
  type: product.type,
  name: product.name,
  attr_name: product.attr_name,
  image: firstImage(),
  price: product.price,
}

async function itemsOnCards({ tx }: Shop, cards: Id[]): Promise<(card: Id) => CardItem[]> {
  const { card_id, product_id, number, number_type } = card_items
  const rows = cards.length
    ? await tx
        .select({ card_id, product_id, number, number_type, product: item })
        .from(card_items)
        .innerJoin(product, eq(product.id, product_id))
        .where(inArray(card_id, cards))
        .orderBy(product_id)
    : []
  return card => rows.filter(row => row.card_id === card).map(({ card_id: _, ...row }) => row as CardItem)
}

export async function listCards(
  shop: Shop,
  { type, name, ...page }: PageQuery & { type?: CardKind; name?: string },
): Promise<PagedList<CardType>> {
  const where = and(
    inCatalogue(shop),
    type && eq(card_types.type, type),
    name ? sql`strpos(lower(${card_types.name}), ${name.toLowerCase()}) > 0` : undefined,
  )
  const order = [asc(card_types.sort), asc(card_types.id)]
  const { list, ...paging } = await pageOf(shop, card_types, where, page, { order, rows: selectCardTypes(shop) })
  const items = await itemsOnCards(
    shop,
    list.map(({ card }) => card.id),
  )
  return { ...paging, list: list.map(row => ({ ...recordOf(row), products: items(row.card.id) })) }
}

async function cardInfo(shop: Shop, { id }: { id: Id }): Promise<CardTypeDetail> {
  const { tx } = shop
  const [row] = await selectCardTypes(shop).where(and(inCatalogue(shop), eq(card_types.id, id)))
  if (!row) refuse('该卡项已删除')
  const { compute_mode } = recordOf(row)
  const { product_id, type, radio, price } = card_prices
  const { job_id, money, zd_money } = card_jobs
  const prices = await tx
    .select({ product_id, type, radio, price, product: item })
    .from(card_prices)
    .innerJoin(product, eq(product.id, product_id))
    .where(eq(card_prices.card_id, id))
    .orderBy(product_id)
  const jobs = await tx.select({ job_id, money, zd_money }).from(card_jobs).where(eq(card_jobs.card_id, id)).orderBy(job_id)
  const coupons = await tx
    .select({ coupon: { id: coupon.id, name: coupon.name }, number: card_coupons.number })
    .from(card_coupons)
    .innerJoin(coupon, eq(coupon.id, card_coupons.coupon_id))
    .where(and(eq(card_coupons.card_id, id), isNull(coupon.deleted_at)))
    .orderBy(coupon.id)
  return {
    info: { ...recordOf(row), coupons },
    product: (await itemsOnCards(shop, [id]))(id),
    product_set: prices as CardTypeDetail['product_set'],
    job_set: jobs.map(job => ({ ...job, compute_mode })),
  }
}

type Form = Read<CardTypeForm>
type Columns = Partial<typeof card_types.$inferInsert>

const holdsItems: CardKind[] = [CardKind.count, CardKind.choice, CardKind.duration, CardKind.boxSet]
const holdsMoney: CardKind[] = [CardKind.value, CardKind.discount]

/** What each kind has of its own, and cannot be without. */
function columnsOf(form: Form): Columns {
  const {
    type,
    product = [],
    number = 0,
    number_type = CountLimit.counted,
    duration = 0,
    duration_unit = 1,
    duration_type = GradeTerm.forever,
    level_id,
  } = form
  if (holdsItems.includes(type) && !product.length) refuse('请选择项目')
  if (type === CardKind.count && !product.every(item => item.number)) refuse('请输入次数')
  if (type === CardKind.duration && !product.every(item => item.number || item.number_type === CountLimit.endless)) refuse('请输入次数')
  if (holdsMoney.includes(type) && !Number(form.usable)) refuse('请输入可用金额')

  if (type === CardKind.value) return { usable: form.usable, level_id }
  if (type === CardKind.discount) {
    if (form.apply_product === 2 && !product.length) refuse('请选择项目')
    return { usable: form.usable, discount: form.discount, apply_product: form.apply_product }
  }
  if (type === CardKind.duration) {
    if (!duration || duration > longest[duration_unit]) refuse('请填写正确时长')
    return { duration, duration_unit }
  }
  if (type === CardKind.boxSet) {
    if (!number && number_type !== CountLimit.endless) refuse('请输入服务次数')
    return { number, number_type, compute_mode: form.compute_mode, nursing_cycle: form.nursing_cycle }
  }
  if (type === CardKind.equity) {
    if (!level_id) refuse('请选择权益等级')
    const limited = duration_type === GradeTerm.days
    if (limited && !duration) refuse('请填写正确时效')
    return { usable: form.usable, level_id, duration_type, duration: limited ? duration : 0 }
  }
  if (type === CardKind.choice) return number ? { number } : refuse('请输入次数')
  return {}
}

/** A hundred years, by unit. */
const longest: Record<CardDurationUnit, number> = { 1: 36_500, 2: 1200, 3: 100 }

async function saveCard(shop: Shop, form: Form): Promise<{ id: Id }> {
  const { type, name, price, remark } = form
  const formColumns = columnsOf(form)
  await checkRow(shop, levels, formColumns.level_id, 'users')
  const [made] = await shop.tx
    .insert(card_types)
    .values({ ...formColumns, type, name, price, remark, sort: form.sort ?? 100, store_id: shop.store, created_at: shop.now() })
    .returning({ id: card_types.id })
  const { id: card_id } = made!
  await saveItems(shop, card_id, form)
  if (type === CardKind.discount) await savePrices(shop, card_id, form.product_set ?? [])
  if (type === CardKind.boxSet) await saveJobs(shop, card_id, form.job_set ?? [])
  await saveCoupons(shop, card_id, form.coupons ?? [])
  return { id: card_id }
}

/** Each is named once. */
const single = <Row>(rows: Row[], key: (row: Row) => Id) => [...new Map(rows.map(row => [key(row), row])).values()]

async function saveItems(
  shop: Shop,
  card_id: Id,
  { type, apply_product, product = [], number = 0, number_type = CountLimit.counted }: Form,
) {
  if (!holdsItems.includes(type) && !(type === CardKind.discount && apply_product === 2)) return
  const items = single(product, row => row.product_id)
  await checkItems(shop, items)
  const counts = (row: (typeof items)[number]) => {
    if (type === CardKind.boxSet) return { number, number_type }
    if (type === CardKind.discount) return {}
    return { number: row.number, number_type: type === CardKind.duration ? row.number_type : CountLimit.counted }
  }
  await shop.tx.insert(card_items).values(items.map(row => ({ card_id, product_id: row.product_id, ...counts(row) })))
}

async function savePrices(shop: Shop, card_id: Id, sent: NonNullable<Form['product_set']>) {
  const prices = single(sent, row => row.product_id)
  await checkItems(shop, prices)
  if (!prices.length) return
  await shop.tx.insert(card_prices).values(
    prices.map(({ product_id, type, radio, price }) => {
      if (type === OwnPriceKind.price) return { card_id, product_id, type, price: price ?? refuse('请输入独立金额') }
      return { card_id, product_id, type, radio: radio ?? refuse('请填写正确折扣') }
    }),
  )
}

async function saveJobs(shop: Shop, card_id: Id, sent: NonNullable<Form['job_set']>) {
  const jobs = single(sent, row => row.job_id)
  const ids = jobs.map(row => row.job_id)
  const visibleJobs = and(inArray(job.id, ids), ownRows(shop, job, 'commission'))
  if (!ids.length) return
  if ((await shop.tx.$count(job, visibleJobs)) < ids.length) refuse(notFound)
  await shop.tx.insert(card_jobs).values(jobs.map(row => ({ card_id, ...row })))
}

async function saveCoupons(shop: Shop, card_id: Id, sent: NonNullable<Form['coupons']>) {
  const coupons = single(
    sent.filter(({ number }) => number),
    row => row.id,
  )
  const ids = idsOf(coupons)
  if (!ids.length) return
  const visibleCoupons = and(inArray(coupon.id, ids), isNull(coupon.deleted_at), inArray(coupon.store_id, await visible(shop, 'card')))
  if ((await shop.tx.$count(coupon, visibleCoupons)) < ids.length) refuse(notFound)
  await shop.tx.insert(card_coupons).values(coupons.map(({ id, number }) => ({ card_id, coupon_id: id, number })))
}

async function checkItems(shop: Shop, items: { product_id: Id }[]) {
  const ids = items.map(row => row.product_id)
  if (ids.length && (await shop.tx.$count(product, and(inArray(product.id, ids), await onSale(shop)))) < ids.length)
    refuse('该项目商品已删除')
}

async function deleteCard(shop: Shop, { id }: { id: Id }): Promise<null> {
  const gone = await shop.tx
    .update(card_types)
    .set({ deleted_at: shop.now() })
    .where(and(inCatalogue(shop), eq(card_types.id, id)))
    .returning({ id: card_types.id })
  return gone.length ? null : refuse('该卡项已删除')
}

const kind = code(CardKind)
const wrongRate = '请填写正确折扣'
const rate = maybe(z.coerce.number(wrongRate).int(wrongRate).min(0, wrongRate).max(100, wrongRate))

const form = z.object({
  type: kind,
  // A box set takes over the name and specification of its item.
  name: text(301, 1, '请输入卡项名称'),
  price: filled(money, '请输入充值金额'),
  sort: orNull(count),
  remark: text(500),
  usable: money,
  discount: rate,
  level_id: optionalId,
  number: units,
  number_type: maybe(code(CountLimit)),
  duration: days,
  duration_unit: maybe(oneOf(1, 2, 3)),
  duration_type: maybe(code(GradeTerm)),
  compute_mode: maybe(oneOrTwo),
  nursing_cycle: days,
  apply_product: maybe(oneOrTwo),
  product: json(lines(z.object({ product_id: id, number: units, number_type: maybe(code(CountLimit)) }), 5000), []),
  product_set: json(lines(z.object({ product_id: id, type: code(OwnPriceKind), radio: rate, price: maybe(money) }), 5000), []),
  job_set: json(lines(z.object({ job_id: id, money, zd_money: money })), []),
  coupons: json(lines(z.object({ id, number: units })), []),
})

export default calls<CardTypeCalls>({
  '/card': { input: z.object({ ...page, type: maybe(kind), name: text(50) }), run: listCards },
  '/card/info': { input: z.object({ id }), run: cardInfo },
  '/card/post': { writes: true, right: 'cardSetting', input: form, run: saveCard },
  '/card/del': { writes: true, right: 'cardSetting', input: z.object({ id }), run: deleteCard },
})
