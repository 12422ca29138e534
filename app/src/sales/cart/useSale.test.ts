import { expect, test, vi } from 'vitest'
import { ApiCatalogue } from '@/api/catalogue'
import * as feedback from '@/platform/feedback'
import { show } from '@/platform/testing'
import { useSale, type Sale } from './useSale'

test('a scanned code that finds one item alone adds it, but not to a typed amount; a typed name adds nothing, and is looked for in all categories', async () => {
  const found = { code: 0, msg: '', data: { list: [{ id: 3, uuid: 'a', price: '5.00' }], total: 1, current_page: 1, all: [] } }
  vi.spyOn(ApiCatalogue, 'product').mockResolvedValue({ data: found } as never)
  vi.spyOn(ApiCatalogue, 'classAll').mockResolvedValue({ data: found } as never)
  const toast = vi.spyOn(feedback, 'toast').mockReset()
  let sale!: Sale
  show({ setup: () => ((sale = useSale({ merged: true })), () => null) })
  const scan = (scanned = true) => {
    sale.filter.name = '6901'
    sale.filter.search()
    sale.search(scanned)
  }
  scan()
  scan()
  sale.filter.choose({ id: 7, name: '护肤品' })
  scan(false)
  await sale.searched()
  expect([sale.cart.count, sale.filter.name, sale.filter.query.class_id]).toEqual([2, '', ''])
  sale.cart.clear()
  sale.amount = '50'
  scan()
  await vi.waitFor(() => expect(toast).toHaveBeenCalledWith('输入金额后不可选择商品'))
  // The next code hides what this one has not found.
  found.data.total = 0
  scan()
  await vi.waitFor(() => expect(toast).toHaveBeenCalledWith('没有条码为6901的商品'))
  expect(sale.cart.count).toBe(0)
})
