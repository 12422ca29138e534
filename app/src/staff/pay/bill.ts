import { ConsumptionRecordType } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { open } from '@/platform/stack'

const { cardSale, storedValue, paid } = ConsumptionRecordType

/** Opens the bill with which a commission was earned. */
export function openBill({ record: { type }, record_id: id }: { record: { type: number }; record_id: Id }) {
  if (type === cardSale) return open('/pages/tabbar/home/Chainmanagement/recordDetails', { id, index: 0 })
  const more = type === storedValue ? { type: 1 } : type === paid ? { type: 3 } : {}
  open('/pages/tabbar/home/Chainmanagement/buckleCardRecord', { id, index: 0, ...more })
}
