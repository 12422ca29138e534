// Changing a figure of a member by hand: what is added, what is taken, what comes of it.
import Decimal from 'decimal.js'

export interface BalanceInput {
  add: string
  reduce: string
  remark: string
}

const figure = (text: string | number | undefined) => {
  const number = Number(text)
  return new Decimal(Number.isFinite(number) ? number : 0)
}

/** What the balance comes to. More than there is cannot be taken: then nothing is, and `short` says so. */
export function balanceAfter(
  balance: string | number | undefined,
  { add, reduce }: Pick<BalanceInput, 'add' | 'reduce'>,
): { after: Decimal; short: boolean } {
  const most = figure(balance).plus(figure(add))
  const after = most.minus(figure(reduce))
  // A balance may be overdrawn already.
  return after.lt(0) && after.lt(most) ? { after: most, short: true } : { after, short: false }
}

/** Whether anything was typed. The "0" that stands for a reduction taken back counts as nothing. */
export const isTyped = ({ add, reduce }: BalanceInput) => add !== '' || (reduce !== '' && reduce !== '0')
