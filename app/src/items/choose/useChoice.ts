import type { Id } from '@velmora/contract/wire'
import { computed, reactive, ref, type Ref } from 'vue'
import { remembered } from '@/platform/remembered'

/**
 * What the user has chosen from a list, and what he says of it: a count, a price.
 * It stays while the list goes on to another tab, page or search: rows are known by their id.
 */
export function useChoice<Row extends { id: Id }, Details extends object>(start: (Row & Details)[] = []) {
  const rows = ref([...start]) as Ref<(Row & Details)[]>
  const byId = computed(() => new Map(rows.value.map(row => [row.id, row])))
  return reactive({
    /** In the order of choosing. */
    rows,
    of: remembered(
      ({ id }: Row) => id,
      ({ id }) => byId.value.get(id),
    ),
    /** Chooses a row, or changes the details of a chosen one. */
    set(row: Row, details: Details) {
      const chosen = byId.value.get(row.id)
      if (chosen) Object.assign(chosen, details)
      else rows.value.push({ ...row, ...details })
    },
    drop(row: Row) {
      rows.value = rows.value.filter(({ id }) => id !== row.id)
    },
    clear() {
      rows.value = []
    },
  })
}
