import { expect, test, vi } from 'vitest'
import * as dialogs from '@/platform/dialogs'
import { topScreen } from '@/platform/stack'
import { show } from '@/platform/testing'
import { useConfirmBill } from './useConfirmBill'

test('whoever goes back to the cart is asked before those who served are forgotten', async () => {
  const confirmed = vi.spyOn(dialogs, 'confirmed').mockResolvedValue(false)
  let bill!: ReturnType<typeof useConfirmBill>
  show({
    setup() {
      const products = JSON.stringify([{ id: 1, name: '剪发', price: '60.00', number: 1, staff: [] }])
      bill = useConfirmBill({ products }, { bill: () => ({ type: 'fast' }) })
      return () => null
    },
  })
  const leave = () => topScreen()!.mayLeave!()
  expect(await leave()).toBe(true)
  bill.list[0]!.staff = [{ id: 7, name: '苏晴' }]
  expect(await leave()).toBe(false)
  expect(confirmed).toHaveBeenCalledTimes(1)
})
