// What lists and details of records have in common.
import type { Money } from '@velmora/contract/wire'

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
export const wholeNumber = (value: string | number) => Math.trunc(Number(value))

/** Whether so many counts mean that there is no limit. */
export const isUnlimited = (left: number) => left > 99_999
