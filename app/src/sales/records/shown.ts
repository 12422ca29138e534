// What lists and details of records have in common.
import { ConsumptionRecordType } from '@velmora/contract/codes'
import type { Money } from '@velmora/contract/wire'

const { cardSale, voided, counts, storedValue, batch } = ConsumptionRecordType

/** A card that was sold, or topped up. */
export const isSale = ({ type }: { type: number }) => type === cardSale || type === voided

/** A bill that cards paid. */
export const isDeduction = ({ type }: { type: number }) => type === counts || type === storedValue || type === batch

/** An item of a record as its details show it. */
export interface ShownItem {
  name: string
  /** What was asked for it; what it costs otherwise is struck out then. */
  charged?: Money
  price?: Money
  number?: string
  left?: string
}

/** An amount, or a word in its place. */
export interface ShownFigure {
  label: string
  note?: string
  amount?: Money
  /** Taken off the bill. */
  off?: Money
  text?: string
}

/** Counts travel as decimals. */
export const whole = (value: string | number) => Math.trunc(Number(value))

/** Whether so many counts mean that there is no limit. */
export const unlimited = (left: number) => left > 99_999
