import type { Id } from '@velmora/contract/wire'
import { computed, reactive, ref } from 'vue'

/** Which of many rows are marked, those on pages that have not been loaded included: `all` are the ids of everything there is. */
export function useMarked() {
  const all = ref<Id[]>([])
  const ids = ref<Id[]>([])
  const marked = computed(() => new Set(ids.value))
  const everything = computed(() => ids.value.length > 0 && ids.value.length === all.value.length)
  return reactive({
    /** In the order of marking. */
    ids,
    everything,
    has: (id: Id) => marked.value.has(id),
    toggle(id: Id) {
      ids.value = marked.value.has(id) ? ids.value.filter(one => one !== id) : [...ids.value, id]
    },
    toggleAll() {
      ids.value = everything.value ? [] : [...all.value]
    },
    /** What a reply says of everything there is; it says nothing after a search. */
    know: (found: Id[] | undefined) => void (all.value = found ?? all.value),
  })
}

export type Marked = ReturnType<typeof useMarked>
