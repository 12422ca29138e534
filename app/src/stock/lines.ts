// The lines of a stock document while its form is filled in.
import type { SkuRow } from '@velmora/contract/items/products'
import { cents, Decimal, sum } from '@velmora/contract/money'
import { DateMode, today } from '@/components/dates/dateTimePicker/wheel'
import { momentOf } from '@/platform/time'

export interface StockFormLine extends SkuRow {
  /** How many, as it was typed. */
  number: number | string
  /** When that was. */
  counted_at?: string
}

/** A quantity as it is typed now. */
export const counted = (number: number | string) => ({ number, counted_at: today(DateMode.second) })

/** What the editor of a line is opened for. */
export const StockLineEditMode = { purchase: 0, return: 1, transfer: 2, count: 3 } as const
export type StockLineEditMode = (typeof StockLineEditMode)[keyof typeof StockLineEditMode]

const numberOf = ({ number }: StockFormLine) => Number(number) || 0

export const piecesOf = (lines: StockFormLine[]) => sum(lines.map(numberOf)).toNumber()

/** What all of them cost, at the price of each line. */
export const costOf = (lines: StockFormLine[]) => sum(lines.map(line => cents(new Decimal(Number(line.cost) || 0).times(numberOf(line)))))

/** The day that a new document proposes. */
export const dayOfBusiness = () => momentOf().slice(0, 3).join('-')
