import type { CardAdjustLogEntry } from '@velmora/contract/sales/records'
import type { Id, PagedList } from '@velmora/contract/wire'
import { and, eq, inArray, isNull } from 'drizzle-orm'
import { card_types } from '../../cards/schema'
import { product, shownName } from '../../items/schema'
import { member_log, users, users_card, users_card_product } from '../../members/schema'
import { pageOf } from '../../platform/database/lists'
import { isVisible } from '../../platform/database/visible'
import { timeText } from '../../platform/dates'
import { admin } from '../../platform/schema'
import type { Shop } from '../../platform/shop'

/** What was changed by hand on a member's balance and cards: no bill stands behind it. */
export async function adjustments(
  shop: Shop,
  { users_id, ...page }: { users_id: Id; page?: number; limit?: number },
): Promise<PagedList<CardAdjustLogEntry>> {
  const member = shop.tx
    .select({ id: users.id })
    .from(users)
    .where(and(eq(users.id, users_id), isVisible(shop, 'users', users.store_id)))
  const condition = and(
    inArray(member_log.users_id, member),
    inArray(member_log.field, ['money', 'use_money', 'number', 'days']),
    isNull(member_log.record_id),
    eq(member_log.refund, 0),
  )
  const rows = shop.tx
    .select({
      log: member_log,
      card: users_card,
      name: card_types.name,
      item: shownName(),
      admin: { name: admin.name, is_admin: admin.is_admin },
    })
    .from(member_log)
    .leftJoin(admin, eq(admin.id, member_log.admin_id))
    .leftJoin(users_card, eq(users_card.id, member_log.users_card_id))
    .leftJoin(card_types, eq(card_types.id, users_card.card_id))
    .leftJoin(users_card_product, eq(users_card_product.id, member_log.users_card_product_id))
    .leftJoin(product, eq(product.id, users_card_product.product_id))
  const { list, ...paging } = await pageOf(shop, member_log, condition, page, { rows })
  const entries = list.map(({ log, card, name, item, admin }): CardAdjustLogEntry => ({
    id: log.id,
    ...(card && { card: { card: { name: card.card.name ?? name ?? '' } } }),
    card_type: card?.card_type ?? '',
    type: log.type,
    type_name: log.type_name,
    before: log.before,
    value: log.value,
    after: log.after,
    field: item ?? log.detail,
    remark: log.remark,
    store_admin: admin && { name: admin.name, is_admin: admin.is_admin ? 1 : 0 },
    created_at: timeText(log.created_at),
  }))
  return { ...paging, list: entries }
}
