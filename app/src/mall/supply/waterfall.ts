/**
 * Which column, 0 left or 1 right, each of the next goods joins, when the left one stands this much higher (in px).
 * A column that lags far behind gets the first of them, then they alternate.
 */
export function columnsFor(count: number, difference: number): (0 | 1)[] {
  const lower = difference > 0 ? 1 : 0
  const gap = Math.abs(difference)
  const first = gap >= 600 ? 4 : gap >= 350 ? (lower ? 3 : 2) : 1
  return Array.from({ length: count }, (_, index) => (index < first || (index - first) % 2 ? lower : 1 - lower) as 0 | 1)
}
