import type { ProductRecord } from '@velmora/contract/items/products'
import { asMoney } from '@velmora/contract/money'
import { computed, reactive, ref } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { newKey } from '@/api/http'
import { useList } from '@/components/lists/useList'
import { useCart } from '@/items/choose/useCart'
import { useItemFilter } from '@/items/choose/useItemFilter'

/** What is to be sold without a card: items, or a typed amount in their place. With `merged`, all specifications of an item are one row. Goes with `SaleItems`. */
export function useSale({ merged = false } = {}) {
  const cart = useCart()
  const amount = ref('')
  /** Names the sale: whoever comes back to this cart after a lost reply does not pay for it twice. */
  const key = ref(newKey())
  const filter = useItemFilter()
  const list = useList<ProductRecord>(
    page => ApiCatalogue.product({ ...filter.query, ...(merged && { mergeAttrs: 1 as const }), ...page }),
    { emptyText: '暂无数据，请在项目商品管理添加' },
  )

  return reactive({
    merged,
    cart,
    amount,
    /** Then no items are chosen. */
    typed: computed(() => Number(amount.value) > 0),
    total: computed(() => (cart.count ? cart.total : asMoney(Number(amount.value) || 0))),
    key,
    filter,
    list,
    /** For the next customer. */
    clear() {
      cart.clear()
      key.value = newKey()
    },
  })
}

export type Sale = ReturnType<typeof useSale>
