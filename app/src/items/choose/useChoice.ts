import type { Id } from '@velmora/contract/wire'
import { computed, reactive, ref, type Ref } from 'vue'
import { remembered } from '@/common/remembered'

/**
 * What the user has chosen from a list, and what he says of it: a count, a price.
 * It stays while the list goes on to another tab, page or search: rows are known by their id.
 */
export function useChoice<Row extends { id: Id }, Said extends object>(start: (Row & Said)[] = []) {
  const rows = ref([...start]) as Ref<(Row & Said)[]>
  const byId = computed(() => new Map(rows.value.map(row => [row.id, row])))
  return reactive({
    /** In the order of choosing. */
    rows,
    of: remembered(
      ({ id }: Row) => id,
      ({ id }) => byId.value.get(id),
    ),
    /** Chooses a row. Of a chosen one only this changes. */
    set(row: Row, said: Said) {
      const chosen = byId.value.get(row.id)
      if (chosen) Object.assign(chosen, said)
      else rows.value.push({ ...row, ...said })
    },
    drop(row: Row) {
      rows.value = rows.value.filter(({ id }) => id !== row.id)
    },
    clear() {
      rows.value = []
    },
  })
}
