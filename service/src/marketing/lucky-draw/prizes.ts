// The prizes of a store's lucky draw. None is changed: it is deleted, and another one takes its place.
import { LuckyDrawPrizeType, luckyDrawPrizeNames, luckyDrawPrizes, type LuckyDrawPrize } from '@velmora/contract/marketing/lucky-draw'
import type { Id } from '@velmora/contract/wire'
import { and, eq, getTableColumns } from 'drizzle-orm'
import { z } from 'zod'
import { onSale } from '../../items/catalogue'
import { product } from '../../items/schema'
import { lockStore } from '../../platform/chain'
import { ownRows } from '../../platform/database/rows'
import { code, count, filled, money, optionalId, text } from '../../platform/input'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { shownItem } from '../../stock/goods'
import { coupon, lucky_prize } from '../schema'

/** The draws by which chances are reckoned: eight prizes have all of them. */
export const allDraws = 10_000

export const prizesOf = async ({ tx, store }: Pick<Shop, 'tx' | 'store'>): Promise<LuckyDrawPrize[]> => {
  const { store_id, ...prize } = getTableColumns(lucky_prize)
  return tx.select(prize).from(lucky_prize).where(eq(store_id, store)).orderBy(lucky_prize.id)
}

export const freeOf = (prizes: LuckyDrawPrize[]) => prizes.reduce((left, { probability }) => left - probability, allDraws)

export async function readPrize(shop: Shop, { id }: { id: Id }): Promise<{ prize: LuckyDrawPrize }> {
  return { prize: (await prizesOf(shop)).find(prize => prize.id === id) ?? refuse(notFound) }
}

const noChance = '概率请输入正整数'

export const newPrize = z.object({
  type: code(LuckyDrawPrizeType),
  name: text(100),
  image: text(500, 1, '请上传图片'),
  probability: filled(z.coerce.number(noChance).int(noChance).min(0, noChance), '请输入概率').refine(Boolean, '请输入概率'),
  product_id: optionalId,
  coupon_id: optionalId,
  balance: money,
  integral: count,
})

export async function addPrize(shop: Shop, sent: z.infer<typeof newPrize>): Promise<null> {
  const won = await wonWith(shop, sent)
  // Nobody else adds one meanwhile.
  await lockStore(shop.tx, shop.store)
  const prizes = await prizesOf(shop)
  const free = freeOf(prizes)
  const { type, image, probability } = sent
  if (prizes.length >= luckyDrawPrizes) refuse(`奖品数量不能超过${luckyDrawPrizes}个`)
  if (probability > free) refuse('概率不能大于剩余概率')
  // Another phone may have added the one before: what was typed for that place is not raised unasked.
  if (prizes.length === luckyDrawPrizes - 1 && probability < free) refuse(`最后一个奖品的概率须为万分之${free}`)
  await shop.tx.insert(lucky_prize).values({ store_id: shop.store, type, name: luckyDrawPrizeNames[type], image, probability, ...won })
  return null
}

/** What this kind of prize consists of. Items and coupons bring their name. */
async function wonWith(shop: Shop, { type, product_id, coupon_id, balance, integral }: z.infer<typeof newPrize>) {
  switch (type) {
    case LuckyDrawPrizeType.goods:
    case LuckyDrawPrizeType.service: {
      const condition = and(eq(product.id, product_id ?? refuse('请选择商品')), eq(product.type, type), await onSale(shop))
      const [item] = await shop.tx.select({ product_id: product.id, name: shownItem.name }).from(product).where(condition)
      return item ?? refuse('该项目商品已删除')
    }
    case LuckyDrawPrizeType.coupon: {
      const condition = and(eq(coupon.id, coupon_id ?? refuse('请选择优惠券')), ownRows(shop, coupon, 'card'))
      const [found] = await shop.tx.select({ coupon_id: coupon.id, name: coupon.name }).from(coupon).where(condition)
      return found ?? refuse('优惠券已删除，请重新选择')
    }
    case LuckyDrawPrizeType.balance:
      return Number(balance) ? { balance } : refuse('请输入账户余额')
    case LuckyDrawPrizeType.points:
      return integral ? { integral } : refuse('请输入账户积分')
    case LuckyDrawPrizeType.nothing:
      return {}
  }
}

export async function deletePrize({ tx, store }: Shop, { id }: { id: Id }): Promise<null> {
  const deleted = await tx
    .delete(lucky_prize)
    .where(and(eq(lucky_prize.id, id), eq(lucky_prize.store_id, store)))
    .returning({ id: lucky_prize.id })
  return deleted.length ? null : refuse(notFound)
}
