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
  id: line.item?.id ?? line.use_card?.item,
  list: line.old_price,
  price: line.level_price,
  number: line.number,
  card: line.use_card?.id,
  staffs: line.staffs,
})

export type Served = Work & { paidBy: PaidBy; product_id?: Id }

/** `reckonCommissions`, but an amount that was typed holds for those who may change it. */
export async function commissionsOf<Done extends Work & Partial<Served>>(shop: Shop, work: Done[], booked?: Date): Promise<Done[]> {
  const mayType = shop.can('mCommission')
  const reckoned = await reckonCommissions(shop, work, booked)
  return work.map((one, place) => {
    const typed = new Map(one.staffs.map(({ staff_id, money }) => [staff_id, mayType && money]))
    const staffs = reckoned[place]!.map((person): Staff => {
      const money = typed.get(person.staff_id)
      return money ? { ...person, money, typed: 1 } : { ...person, typed: 0 }
    })
    return { ...one, staffs }
  })
}

export async function bookCommissions({ tx }: Shop, { id: record_id, store_id, created_at }: RecordRow, work: Served[]) {
  const rows = work.flatMap(({ kind, paidBy, staffs, product_id, number }) =>
    staffs.map(({ staff_id, is_zd, self, money, achievement }) => ({
      record_id,
      store_id,
      created_at,
      staff_id,
      is_zd,
      self,
      money,
      achievement,
      product_id,
      number,
      scene: workKinds[kind].scene[paidBy],
      achievement_type: paidBy === 'money' ? AchievementType.money : AchievementType.card,
    })),
  )
  await addRows(tx, commission, rows)
}
