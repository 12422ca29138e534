import { and, eq, gt, lte, sql } from 'drizzle-orm'
import { transactThen } from '../../platform/database/database'
import { logError } from '../../platform/log'
import { openShop } from '../../platform/open-shop'
import type { Job } from '../../platform/schedule'
import { lockMember, moveMember } from '../ledger'
import { expiredEntry } from '../lots'
import { lots } from '../schema'

/** Takes away the points whose time is over, member by member: nobody waits long for his own. */
export const expirePoints: Job = {
  name: 'points',
  every: 'day',
  async run(service) {
    const { db, now } = service
    const expired = and(eq(lots.field, 'integral'), gt(lots.left, '0'), lte(lots.expire_time, now()))
    const members = await db.selectDistinct({ users_id: lots.users_id }).from(lots).where(expired)
    for (const { users_id } of members) {
      await transactThen(db, 'points', async (tx, after) => {
        const { store_id } = await lockMember({ tx }, users_id)
        const [lost] = await tx
          .select({ value: sql<string>`coalesce(sum(${lots.left}), 0)` })
          .from(lots)
          .where(and(expired, eq(lots.users_id, users_id)))
        if (!Number(lost!.value)) return
        await moveMember(openShop(service, store_id, tx, after), {
          users_id,
          field: 'integral',
          value: `-${lost!.value}`,
          type_name: expiredEntry,
        })
      }).catch(error => logError(`points of member ${users_id}`, error))
    }
  },
}
