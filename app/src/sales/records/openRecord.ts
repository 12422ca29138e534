import { ConsumptionRecordType } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { open } from '@/platform/stack'
import { isDeduction, isSale } from './shown'

/**
 * Opens the details of a record; those of repayments and exchanges have none. Only with `index`, its place in the list, can it be taken back there.
 *
 *   openRecord(record, { index, store_id: record.store_id })
 */
export function openRecord({ id, type }: { id: Id; type: number }, more: { index?: number; store_id?: Id | ''; name?: string } = {}) {
  if (isSale({ type })) open('/pages/tabbar/home/Chainmanagement/recordDetails', { id, type: 0, ...more })
  else if (isDeduction({ type })) open('/pages/tabbar/home/Chainmanagement/buckleCardRecord', { id, type: 1, ...more })
  else if (type === ConsumptionRecordType.paid) open('/pages/tabbar/home/Chainmanagement/buckleCardRecord', { id, type: 3, ...more })
}
