// The commissions of a bill.
import { AchievementType, CardKind, ProductKind } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { addRows } from '../../platform/database/prepared'
import type { Shop } from '../../platform/shop'
import { reckonCommissions, type Work } from '../../staff/commission'
import type { Staff } from '../../staff/earnings'
import { commission } from '../../staff/schema'
import { workKinds, type PaidBy, type WorkKind } from '../../staff/work'
import type { QuoteLine } from '../types'
import type { RecordRow } from './write-record'

function kindOf({ item, box, use_card }: QuoteLine): WorkKind {
  if (box || use_card?.card_type === CardKind.boxSet) return 'boxSetService'
  if (!item) return 'typedAmount'
  return item.type === ProductKind.goods ? 'goods' : 'service'
}

/** What those who served a line are rewarded for. */
export const workOf = (line: QuoteLine): Work => ({
  kind: kindOf(line),
  id: line.item?.id,
  list: line.old_price,
  price: line.level_price,
  number: line.number,
  card: line.use_card?.id,
  staffs: line.staffs,
})

export type Served = Work & { paidBy: PaidBy; product_id?: Id }

/** Reckons what the staff earn, before the cards pay. An amount that was typed holds for those who may change it. */
export async function commissionsOf(shop: Shop, work: Served[]): Promise<Served[]> {
  const free = shop.can('mCommission')
  const typed = (one: Staff, { money, ...ours }: Staff) => ({ ...ours, money: (free && one.money) || money })
  const reckoned = await reckonCommissions(shop, work)
  return work.map((one, place) => ({ ...one, staffs: one.staffs.map((person, who) => typed(person, reckoned[place]![who]!)) }))
}

export async function bookCommissions({ tx }: Shop, { id: record_id, store_id, created_at }: RecordRow, work: Served[]) {
  const rows = work.flatMap(({ kind, paidBy, staffs, product_id, number }) =>
    staffs.map(({ staff_id, is_zd, self, money, achievement }) => ({
      ...{ record_id, store_id, created_at },
      ...{ staff_id, is_zd, self, money, achievement, product_id, number },
      scene: workKinds[kind].scene[paidBy],
      achievement_type: paidBy === 'money' ? AchievementType.money : AchievementType.card,
    })),
  )
  await addRows(tx, commission, rows)
}
