// What the use of a room, a table or a hand card costs.
import type { Money } from '@velmora/contract/wire'
import { asMoney, Decimal } from '../../platform/money'

interface TimeRule {
  /** The length of a unit, and its price. */
  minutes: number
  price: Money
  /** 1: a part of a unit is charged by the minute. */
  unit_minute: number
  /** Otherwise a part longer than this is charged as a unit, and a shorter one is free. */
  add_minutes: number
}

/** How many of the minutes in use are charged, or more: a unit counts whole. `seconds` are without pauses; only whole minutes count. */
export function chargedMinutes(rule: TimeRule, seconds: number): number {
  const used = Math.max(0, Math.floor(seconds / 60))
  if (rule.unit_minute) return used
  return (Math.floor(used / rule.minutes) + (used % rule.minutes > rule.add_minutes ? 1 : 0)) * rule.minutes
}

export const timeCharge = (rule: TimeRule, seconds: number): Money =>
  asMoney(new Decimal(rule.price).times(chargedMinutes(rule, seconds)).div(rule.minutes))

const termsOf = (rule: TimeRule | null) => rule && [rule.minutes, Number(rule.price), rule.unit_minute, rule.add_minutes].join()
export const chargeAlike = (some: TimeRule | null, other: TimeRule | null) => termsOf(some) === termsOf(other)
