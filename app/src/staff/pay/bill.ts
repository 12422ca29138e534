import { ConsumptionRecordType } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { open } from '@/platform/stack'

const { cardSale, counts, storedValue, paid } = ConsumptionRecordType

/** Opens the bill with which a commission was earned. */
export function openBill({ record, record_id }: { record: { type: number; id: Id }; record_id: Id }) {
  if (record.type === cardSale) return open('/pages/tabbar/home/Chainmanagement/recordDetails', { id: record_id, index: 0 })
  const more = record.type === storedValue ? { type: 1 } : record.type === paid ? { type: 3 } : {}
  const id = record.type === counts || 'type' in more ? record.id : record_id
  open('/pages/tabbar/home/Chainmanagement/buckleCardRecord', { id, index: 0, ...more })
}
