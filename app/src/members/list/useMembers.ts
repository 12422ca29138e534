import type { MemberFilterColumn, MemberList, MemberQuery, MemberRecord } from '@velmora/contract/members/profile'
import { computed, reactive, ref } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import type { ListOption } from '@/components/lists/scrollList.vue'
import { useList } from '@/components/lists/useList'
import type { FilterGroup, FilterResult } from '@/components/menus/qev-dropdown-item/QevDropdownColumn.vue'
import { platesOf } from '@/members/form/vehicle'

/** Filters of which at most one holds. */
export const quickFilters = { is_sleep: '流失会员', is_arrears: '欠款会员', consume_ten: '消费前10', is_zero: '从未消费' } as const

type Quick = keyof typeof quickFilters

interface Options extends Pick<ListOption, 'emptyText' | 'add'> {
  /** Which columns of choices are offered, of those that the service knows. */
  offered?: (columns: MemberFilterColumn[]) => MemberFilterColumn[]
}

/** The members of the store, as a list that is searched and filtered. `fixed` goes with every question. */
export function useMembers(fixed: MemberQuery = {}, { offered = columns => columns, ...option }: Options = {}) {
  const name = ref(fixed.name ?? '')
  const quick = ref<Quick>()
  const chosen = ref<Record<string, string>>({})
  const is_delete = ref(false)
  const columns = ref<FilterGroup[]>([])
  const found = ref<MemberList>()

  const query = computed((): MemberQuery => ({
    ...fixed,
    ...chosen.value,
    ...(quick.value && { [quick.value]: 1 }),
    ...(is_delete.value && { is_delete: 1 }),
    name: name.value.trim(),
  }))
  const list = useList<MemberRecord, MemberList>(page => ApiCatalogue.users({ ...query.value, ...page }), {
    ...option,
    // Members are added, renamed and deleted on the screens above.
    onShow: true,
    loaded(data) {
      found.value = data
      columns.value = offered(data.search).map(column => groupOf(column, chosen.value))
    },
  })

  return reactive({
    list,
    /** What the list is narrowed to. */
    query,
    name,
    quick,
    is_delete,
    columns,
    /** What came last, for the figures of the whole store; `list.data` has those of what is asked for. */
    found,
    search: () => void list.reload(),
    /** Whoever was found by a plate has come with that car. */
    carOf(member: MemberRecord): string {
      const wanted = name.value.trim().toUpperCase()
      const cars = wanted ? platesOf(member).filter(plate => plate.includes(wanted)) : []
      return cars.length === 1 ? cars[0]! : ''
    },
    /** Turns a quick filter on, or off when it is on. */
    filter(which: Quick) {
      quick.value = quick.value === which ? undefined : which
      void list.reload()
    },
    /** What the panel of columns says holds until it says otherwise. */
    choose(result: FilterResult) {
      if (!result.confirm) return
      quick.value = undefined
      is_delete.value = false
      chosen.value = result.data
      void list.reload()
    },
    showDeleted(deleted = true) {
      is_delete.value = deleted
      void list.reload()
    },
  })
}

export type Members = ReturnType<typeof useMembers>

const groupOf = ({ key, name, value }: MemberFilterColumn, chosen: Record<string, string>): FilterGroup => ({
  key,
  title: name,
  default: chosen[key] ?? '',
  list: Object.entries(value).map(([value, text]) => ({ value, text })),
})
