import type { AllIds } from '@velmora/contract/staff/rules'
import type { Id } from '@velmora/contract/wire'
import { computed, reactive, ref } from 'vue'

/** Which of many rows are marked, those on pages that have not been loaded included: `all` are the ids of everything there is. */
export function useMarked() {
  const all = ref<Id[]>([])
  const set = ref<Id[]>([])
  const ids = ref<Id[]>([])
  const marked = computed(() => new Set(ids.value))
  const everything = computed(() => ids.value.length > 0 && ids.value.length === all.value.length)
  return reactive({
    /** In the order of marking. */
    ids,
    everything,
    /** How many of them have a rule. */
    ruled: computed(() => set.value.filter(id => marked.value.has(id)).length),
    has: (id: Id) => marked.value.has(id),
    toggle(id: Id) {
      ids.value = marked.value.has(id) ? ids.value.filter(one => one !== id) : [...ids.value, id]
    },
    toggleAll() {
      ids.value = everything.value ? [] : [...all.value]
    },
    /** What a reply says of everything there is; it says nothing after a search. */
    know({ all_ids = all.value, set_ids = set.value }: AllIds) {
      all.value = all_ids
      set.value = set_ids
    },
  })
}

export type Marked = ReturnType<typeof useMarked>
