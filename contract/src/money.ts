// Amounts travel as text and are reckoned as decimals, never as floating-point numbers.
import { Decimal } from 'decimal.js'
import type { Money } from './wire'

export { Decimal }

/** Rounded half up to cents. */
export const cents = (amount: Decimal.Value): Decimal => new Decimal(amount).toDecimalPlaces(2, Decimal.ROUND_HALF_UP)
/** An amount as it is written. */
export const asMoney = (amount: Decimal.Value): Money => cents(amount).toFixed(2)
export const sum = (amounts: Decimal.Value[]): Decimal => amounts.reduce<Decimal>((total, amount) => total.plus(amount), new Decimal(0))
