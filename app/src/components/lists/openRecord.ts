import { ConsumptionRecordType } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { open } from '@/platform/stack'

const { cardSale, voided, counts, storedValue, batch, exchange } = ConsumptionRecordType

/** A card that was sold, or topped up. */
export const isSale = ({ type }: { type: number }) => type === cardSale || type === voided

/** A bill that cards paid. */
export const isDeduction = ({ type }: { type: number }) => type === counts || type === storedValue || type === batch

export const hasDetails = ({ type }: { type: number }) => type !== exchange

/**
 * Opens the details of a record. Only with `index`, its place in the list, can it be taken back there.
 *
 *   openRecord(record, { index, store_id: record.store_id })
 */
export function openRecord({ id, type }: { id: Id; type: number }, params: { index?: number; store_id?: Id | ''; name?: string } = {}) {
  if (isSale({ type })) open('/pages/tabbar/home/Chainmanagement/recordDetails', { id, type: 0, ...params })
  else if (isDeduction({ type })) open('/pages/tabbar/home/Chainmanagement/buckleCardRecord', { id, type: 1, ...params })
  else if (hasDetails({ type })) open('/pages/tabbar/home/Chainmanagement/buckleCardRecord', { id, type: 3, ...params })
}
