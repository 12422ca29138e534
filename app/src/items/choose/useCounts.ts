import type { Id } from '@velmora/contract/wire'
import { reactive } from 'vue'
import { useChoice } from './useChoice'

/**
 * How many of each row are wanted, from what was chosen before as JSON text. Goes with `ItemCount`.
 *
 *   <ItemCount whole :model-value="counts.of(row)" @update:model-value="number => counts.set(row, number)" />
 */
export function useCounts<Row extends { id: Id }>(before = '[]') {
  // Other pickers may have left mere ids there.
  const start = (JSON.parse(before) as (Row & { number: number | string })[]).filter(row => Number(row?.number) > 0)
  const chosen = useChoice<Row, { number: number | string }>(start.map(row => ({ ...row, id: Number(row.id) })))
  return reactive({
    of: (row: Row) => chosen.of(row)?.number ?? 0,
    set(row: Row, typed: number | string) {
      const number = Math.trunc(Number(typed)) || 0
      if (number > 0) chosen.set(row, { number })
      else chosen.drop(row)
    },
    /** What is wanted, in the order of the list; what is not loaded comes last. */
    among: (rows: Row[]) => {
      const loaded = new Set(rows.map(({ id }) => id))
      return [...rows.flatMap(row => chosen.of(row) ?? []), ...chosen.rows.filter(({ id }) => !loaded.has(id))] as (Row & {
        number: number
      })[]
    },
  })
}
