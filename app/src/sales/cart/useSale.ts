import type { ProductQuery, ProductRecord } from '@velmora/contract/items/products'
import { asMoney } from '@velmora/contract/money'
import type { Money } from '@velmora/contract/wire'
import { computed, reactive, ref } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { toAdd } from '@/components/lists/toAdd'
import { useList } from '@/components/lists/useList'
import { useCart, type CartLine } from '@/items/choose/useCart'
import { useItemFilter } from '@/items/choose/useItemFilter'
import { toast } from '@/platform/feedback'
import { useAsk } from '@/platform/screen'

interface Options {
  /** All specifications of an item are one row. */
  merged?: boolean
  emptyText?: string
  loaded?: (page: number) => void
}

/** What is to be sold: items, or a typed amount in their place. Goes with `SaleItems`. */
export function useSale({ merged = false, emptyText = '暂无数据，请在项目商品管理添加', loaded }: Options = {}) {
  const ask = useAsk()
  const cart = useCart()
  const amount = ref('')
  const filter = useItemFilter()
  const list = useList<ProductRecord>(
    page => ApiCatalogue.product({ ...filter.query, ...(merged && { mergeAttrs: 1 as const }), ...page }),
    { emptyText, add: toAdd('item'), loaded: (_, page) => loaded?.(page) },
  )

  const typed = computed(() => Number(amount.value) > 0)
  /** Whether items can be chosen; says why not. */
  function mayChoose(): boolean {
    if (typed.value) toast('输入金额后不可选择商品')
    return !typed.value
  }

  /** Until all that was looked for is in the cart. */
  let looking: Promise<unknown> = Promise.resolve()

  /** What a code finds alone is sold at once, also when the next one has been scanned by then: whatever is not has to be said. */
  async function sellOnly(query: Omit<ProductQuery, 'class_id'>) {
    const { code, data } = await ask.patiently(() => ApiCatalogue.product({ ...query, mergeAttrs: 1, limit: 1 }))
    if (code < 0) return
    if (data.total !== 1) toast(data.total ? `条码${query.name}有多个商品，请选择` : `没有条码为${query.name}的商品`)
    else if (mayChoose()) cart.add(data.list[0]!)
  }

  return reactive({
    merged,
    cart,
    amount,
    /** Then no items are chosen. */
    typed,
    mayChoose,
    total: computed(() => (cart.count ? cart.total : asMoney(Number(amount.value) || 0))),
    filter,
    list,
    /** The field is free for the next code while this one is looked for. Who types a name only wants to see what there is. */
    search(scanned: boolean) {
      if (scanned) looking = Promise.all([looking, sellOnly({ ...filter.query })])
      filter.name = ''
    },
    searched: () => looking,
    /** An item costs something else by now, as its bill has said. */
    reprice(line: CartLine, price: Money) {
      if (Number(price) === Number(line.price)) return
      line.price = price
      // The row that it came from still shows the old one.
      void list.reload()
    },
  })
}

export type Sale = ReturnType<typeof useSale>
