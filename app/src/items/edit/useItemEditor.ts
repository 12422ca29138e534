import { ProductKind } from '@velmora/contract/codes'
import type { ProductForm, SkuRow } from '@velmora/contract/items/products'
import type { Id } from '@velmora/contract/wire'
import { computed, ref } from 'vue'
import { changed } from '@/components/forms/changed'
import { Toast } from '@/platform/feedback'
import { may } from '@/platform/permission'
import { pick, useScreen } from '@/platform/screen'
import { bodyOf, emptyItem, formOf, problemOf } from './itemForm'
import { changedRows, useSpecifications } from './specifications'

/** An item while it is edited, as goods or as a service. Goes with `ItemFields`. */
export function useItemEditor(start: ProductKind) {
  const kind = ref(start)
  const several = ref(false)
  const specifications = useSpecifications()
  const page = useScreen({
    PhysicalGoods: emptyItem(),
    project: emptyItem(),
    freightName: '',
    freight_id: 0 as Id,
  })
  const item = computed(() => (kind.value === ProductKind.goods ? page.PhysicalGoods : page.project))
  const withSpecifications = computed(() => kind.value === ProductKind.goods && several.value && !item.value.is_taohe)

  function typed(): string | (ReturnType<typeof bodyOf> & Pick<ProductForm, 'attr_title' | 'attrs'>) {
    const specs = withSpecifications.value ? specifications.result() : problemOf(item.value, kind.value)
    return typeof specs === 'string' ? specs : { ...bodyOf(item.value, kind.value), ...specs }
  }
  /** As the item came. */
  let before: ReturnType<typeof typed> | undefined

  return {
    kind,
    several,
    specifications,
    page,
    item,
    withSpecifications,
    takeOver(rows: SkuRow[]) {
      const [first] = rows
      if (!first) return
      kind.value = first.type
      page[first.type === ProductKind.goods ? 'PhysicalGoods' : 'project'] = formOf(first)
      page.freight_id = first.freight_id ?? 0
      several.value = rows.length > 1
      if (several.value) specifications.mulSpecDealer(rows)
      before = typed()
    },
    /** The item is stored as it stands here, for whoever goes on editing. */
    saved() {
      for (const row of [item.value, ...specifications.specGoods]) row.old_stock = row.stock
      before = typed()
    },
    /** What is saved, or what is still missing. */
    body() {
      const now = typed()
      if (typeof now === 'string') return now
      const came = typeof before === 'object' ? before : undefined
      const changes = changed(now, came)
      if (changes.attrs && came?.attrs) Object.assign(changes, changedRows(changes.attrs, came.attrs))
      // A stock is reckoned from the one that was shown.
      return { ...changes, old_stock: now.old_stock }
    },
    chooseUnit: () => pick(page, '/pages/tabbar/home/additem/Company'),
    editCategories() {
      if (may('editProduct')) pick(page, '/pages/tabbar/home/additem/classification')
      else Toast()
    },
  }
}

export type ItemPage = ReturnType<typeof useItemEditor>['page']
