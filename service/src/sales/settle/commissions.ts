// The commissions of a bill.
import type { Id } from '@velmora/contract/wire'
import { addRows } from '../../platform/database/prepared'
import type { Shop } from '../../platform/shop'
import { commission, type Work } from '../../staff/commission'
import { commission as booked } from '../../staff/schema'
import type { Staff } from '../types'
import type { RecordRow } from './write-record'

/** What was done: services for counts (2), stored value (4) or cash (6); cards sold (3), goods (5), typed amounts (7). */
export type Served = Work & { scene: 2 | 3 | 4 | 5 | 6 | 7; by_card: boolean; product_id?: Id }

/** Reckons what the staff earn, before the cards pay. An amount that was typed holds for those who may change it. */
export async function earnings(shop: Shop, work: Served[]): Promise<Served[]> {
  const free = shop.can('mCommission')
  const typed = (one: Staff, { money, ...ours }: Staff) => ({ ...ours, money: (free && one.money) || money })
  const reckoned = await commission(shop, work)
  return work.map((one, place) => ({ ...one, staffs: one.staffs.map((person, who) => typed(person, reckoned[place]![who]!)) }))
}

export async function bookEarnings({ tx }: Shop, { id: record_id, store_id, created_at }: RecordRow, work: Served[]) {
  const rows = work.flatMap(({ staffs, scene, by_card, product_id, number }) =>
    staffs.map(({ staff_id, is_zd, self, money, achievement }) => ({
      ...{ record_id, store_id, created_at },
      ...{ staff_id, is_zd, self, money, achievement, product_id, scene, number },
      achievement_type: by_card ? 1 : 2,
    })),
  )
  await addRows(tx, booked, rows)
}
