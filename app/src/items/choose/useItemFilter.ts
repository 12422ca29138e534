import type { ProductKind } from '@velmora/contract/codes'
import type { ProductCategory } from '@velmora/contract/items/categories'
import type { Id } from '@velmora/contract/wire'
import { computed, nextTick, reactive, ref } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { onShow, useAsk } from '@/platform/screen'

/** What a list of items is narrowed to: everything, a kind, or a category. */
export type ItemTab = Partial<ProductCategory> & { name: string }

const kinds: ItemTab[] = [
  { name: '商品', type: 1 },
  { name: '项目', type: 2 },
]

/** Which items an `ItemPicker` lists: `query` says it to the service. With a `kind` there are no others; `all` names the tab of all items. */
export function useItemFilter(kind?: ProductKind, all = '全部') {
  const ask = useAsk()
  const everything: ItemTab = { name: all }
  const fixed = kind ? [everything] : [everything, ...kinds]
  const categories = ref<ProductCategory[]>([])
  const tab = ref(everything)
  /** As it is being typed, and as it was last searched. */
  const name = ref('')
  const sought = ref('')
  let latest = 0

  async function allClick() {
    const request = ++latest
    const { code, data } = await ask.patiently(
      () => ApiCatalogue.classAll({ type: kind ?? '' }),
      () => request === latest,
    )
    if (code >= 0) categories.value = data.all
  }
  // The items are asked for first.
  onShow(() => void nextTick(allClick))

  return reactive({
    fixed,
    categories,
    tab,
    name,
    sought,
    query: computed((): { type: ProductKind | 0; class_id: Id | ''; name: string } => ({
      type: kind ?? (tab.value.id ? 0 : (tab.value.type ?? 0)),
      class_id: tab.value.id ?? '',
      name: sought.value,
    })),
    /** Reads the categories anew. */
    allClick,
    choose(chosen: ItemTab) {
      tab.value = chosen
      name.value = sought.value = ''
    },
    /** Looks everywhere: whoever searches need not know the category. */
    search() {
      tab.value = everything
      sought.value = name.value.trim()
    },
  })
}

export type ItemFilter = ReturnType<typeof useItemFilter>
