// What coupons are made from. It is made, shown and given up, never changed.
import { CouponType } from '@velmora/contract/codes'
import type { CouponCalls, CouponRecord } from '@velmora/contract/marketing/coupons'
import type { Id, Money, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, eq, inArray } from 'drizzle-orm'
import { z } from 'zod'
import { onSale } from '../items/catalogue'
import { product, shownName } from '../items/schema'
import { couponItems } from '../members/coupons'
import { pageOf } from '../platform/database/lists'
import { deleteRow, idsOf, ownRows } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { chosenIds, code, days, flag, id, json, maybe, money, oneOrTwo, page } from '../platform/input'
import { notFound, refuse, type Shop } from '../platform/shop'
import { setCouponScope } from '../sales/settings'
import { coupon, coupon_product } from './schema'

export async function listCoupons(shop: Shop, { type, ...page }: PageQuery & { type?: CouponType }): Promise<PagedList<CouponRecord>> {
  const { list, ...paging } = await pageOf(shop, coupon, and(ownRows(shop, coupon, 'card'), type && eq(coupon.type, type)), page)
  return { ...paging, list: await couponRecords(shop, list) }
}

type Row = typeof coupon.$inferSelect

export async function couponRecords({ tx }: Shop, rows: Row[]): Promise<CouponRecord[]> {
  const items = await couponItems(tx, idsOf(rows))
  return rows.map(({ id, name, type, full, reduce, discount, product_use, bargain_price, validity }) => ({
    id,
    name,
    type,
    full,
    reduce,
    discount,
    bargain_price,
    validity,
    product_use: product_use === 1 ? 1 : 2,
    products: items(id),
  }))
}

async function couponInfo(shop: Shop, { id }: { id: Id }): Promise<{ data: CouponRecord }> {
  const rows = await shop.tx
    .select()
    .from(coupon)
    .where(and(eq(coupon.id, id), ownRows(shop, coupon, 'card')))
  const [data] = await couponRecords(shop, rows)
  return { data: data ?? refuse(notFound) }
}

const wrongRate = '请输入正确的折扣'

const form = z.object({
  type: code(CouponType),
  validity: days.pipe(z.number().min(1, '请输入可用天数')),
  full: money,
  reduce: money,
  discount: z.coerce.number(wrongRate).int(wrongRate).min(0, wrongRate).max(100, wrongRate).default(100),
  product_use: maybe(oneOrTwo),
  bargain_price: money,
  products: json(chosenIds, []),
})

async function saveCoupon(shop: Shop, { products, ...sent }: z.infer<typeof form>): Promise<{ id: Id }> {
  const { type, validity, full, reduce, discount, bargain_price } = sent
  const product_use = type === CouponType.discount && sent.product_use !== 1 ? 2 : 1
  const items = type === CouponType.fullMinus || product_use === 2 ? [] : await chosenItems(shop, [...new Set(products)])
  const [item] = items
  if (type === CouponType.specialPrice && Number(bargain_price) > Number(item!.price)) refuse('价格不能大于商品金额')
  const kindColumns = {
    [CouponType.fullMinus]: { full, reduce, name: `满${Number(full)}减${Number(reduce)}券` },
    [CouponType.gift]: { name: `${item?.name}礼品券` },
    [CouponType.discount]: { discount, product_use, name: `${discount / 10}折券` },
    [CouponType.specialPrice]: { bargain_price, name: `${Number(bargain_price)}元特价券` },
  }[type]
  const [made] = await shop.tx
    .insert(coupon)
    .values({ store_id: shop.store, type, validity, ...kindColumns, created_at: shop.now() })
    .returning({ id: coupon.id })
  if (items.length) await shop.tx.insert(coupon_product).values(items.map(({ id }) => ({ coupon_id: made!.id, product_id: id })))
  return made!
}

async function chosenItems(shop: Shop, ids: Id[]): Promise<{ id: Id; name: string; price: Money }[]> {
  if (!ids.length) refuse('请选择商品项目')
  const found = await shop.tx
    .select({ id: product.id, name: shownName(), price: product.price })
    .from(product)
    .where(and(inArray(product.id, ids), await onSale(shop)))
  return found.length < ids.length ? refuse('该项目商品已删除') : found
}

export default calls<CouponCalls>({
  '/coupon': { input: z.object({ ...page, type: maybe(code(CouponType)) }), run: listCoupons },
  '/coupon/info': { input: z.object({ id }), run: couponInfo },
  // Rebates and lucky draws add their own on the spot.
  '/coupon/post': { writes: true, right: ['coupon', 'recommendReturn', 'raffleEvent'], input: form, run: saveCoupon },
  '/coupon/del': { writes: true, right: 'coupon', input: z.object({ id }), run: (shop, { id }) => deleteRow(shop, coupon, id, 'card') },
  '/coupon/setCouponScope': {
    writes: true,
    right: 'coupon',
    input: z.object({ scope: flag }),
    run: async (shop, { scope }) => (await setCouponScope(shop, scope), null),
  },
})
