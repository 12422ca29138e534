import type { LevelCalls, MemberLevel } from '@velmora/contract/members/levels'
import { and, eq, isNull } from 'drizzle-orm'
import { z } from 'zod'
import { isVisible } from '../../platform/database/visible'
import { calls } from '../../platform/http/calls'
import { page } from '../../platform/input'
import type { Shop } from '../../platform/shop'
import { level_items, levels } from '../schema'

/** The store's grades, those reached first in front. */
async function levelsOf({ tx, store }: Shop): Promise<MemberLevel[]> {
  const { id, name, goods_radio, service_radio, zd_radio, zk_switch, self_advance, money } = levels
  const rows = await tx
    .select({
      id,
      name,
      goods_radio,
      service_radio,
      zd_radio,
      zk_switch,
      self_advance,
      money,
      total: tx.$count(level_items, eq(level_items.level_id, id)),
    })
    .from(levels)
    .where(and(isNull(levels.deleted_at), isVisible({ tx, store }, 'users', levels.store_id)))
    .orderBy(money, id)
  return rows.map(row => ({ ...row, zk_switch: row.zk_switch ? 1 : 0, self_advance: row.self_advance ? 1 : 0 }))
}

export default calls<LevelCalls>({
  '/levelSet/levelList': { input: z.object(page), run: levelsOf },
})
