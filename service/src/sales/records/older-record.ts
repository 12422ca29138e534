// What the older details screens read of a record: its coupons by kind, and who earned with which item.
import { CardKind, CountLimit, CouponType } from '@velmora/contract/codes'
import type { OlderRecord, RecordItem } from '@velmora/contract/sales/records'
import type { Id } from '@velmora/contract/wire'
import { and, eq } from 'drizzle-orm'
import { product } from '../../items/schema'
import { unlimited, users_card, users_card_product } from '../../members/schema'
import type { Shop } from '../../platform/shop'
import { commission, staff } from '../../staff/schema'
import { record_product, records } from '../schema'

type Older = Pick<
  OlderRecord,
  'coupon_gift_list' | 'coupon_bargain_list' | 'coupon_discount' | 'coupon_full_minus' | 'is_zd' | 'staff_log' | 'uproduct'
>

export async function olderFields({ tx }: Shop, id: Id): Promise<Older> {
  const [record] = await tx.select({ coupons: records.coupons }).from(records).where(eq(records.id, id))
  const used = (kind: CouponType) => record!.coupons.filter(({ type }) => type === kind).map(({ name }) => ({ coupon: { name } }))
  const earned = await tx
    .select({ id: commission.id, product_id: commission.product_id, money: commission.money, name: staff.name })
    .from(commission)
    .innerJoin(staff, eq(staff.id, commission.staff_id))
    .where(eq(commission.record_id, id))
    .orderBy(commission.id)
  const forWholeBill = earned.filter(({ product_id }) => !product_id)
  const lines = await tx
    .select({ line: record_product, images: product.images, type: product.type, card: users_card, item: users_card_product })
    .from(record_product)
    .leftJoin(product, eq(product.id, record_product.product_id))
    .leftJoin(users_card, eq(users_card.id, record_product.users_card_id))
    .leftJoin(
      users_card_product,
      and(eq(users_card_product.users_card_id, users_card.id), eq(users_card_product.product_id, record_product.product_id)),
    )
    .where(eq(record_product.record_id, id))
    .orderBy(record_product.id)
  return {
    coupon_gift_list: used(CouponType.gift),
    coupon_bargain_list: used(CouponType.specialPrice),
    coupon_discount: used(CouponType.discount)[0] ?? null,
    coupon_full_minus: used(CouponType.fullMinus)[0] ?? null,
    is_zd: forWholeBill.length ? 1 : 0,
    staff_log: forWholeBill.map(({ id, name, money }) => ({ id, staff_info: { name }, money })),
    uproduct: lines.map(({ line, images, type, card, item }, place): RecordItem => {
      // An item that stands on several lines names its staff once.
      const first = lines.findIndex(other => other.line.product_id === line.product_id) === place
      const staffs = first ? earned.filter(({ product_id }) => product_id && product_id === line.product_id) : []
      return {
        number: Number(line.use_number),
        uproduct: {
          product: { image: images?.[0] ?? '', ...(type && { type }), name: line.name, price: line.old_product_price },
          ...leftOn(card, item),
          card_type: card?.card_type ?? 0,
        },
        new_staffs: staffs.map(({ name, money }) => ({ name, commission_money: money })),
        staffs: staffs.map(({ name }) => ({ name })),
      }
    }),
  }
}

const holdsMoney: number[] = [CardKind.value, CardKind.discount]

function leftOn(card: typeof users_card.$inferSelect | null, item: typeof users_card_product.$inferSelect | null) {
  if (!card || holdsMoney.includes(card.card_type)) return { number_type: 0, number: 0 }
  const number = item && card.card_type !== CardKind.choice ? item.number : card.surplus_number
  return { number_type: number === unlimited ? CountLimit.endless : CountLimit.counted, number }
}
