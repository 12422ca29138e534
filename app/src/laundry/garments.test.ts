import { expect, test, vi } from 'vitest'
import { ApiCatalogue, LaundryApi, ScanPayApi } from '@/api/catalogue'
import { show } from '@/platform/testing'
import { addonChoices, newGarments, type IntakeLine } from './garments'
import { useLaundryBill } from './useLaundryBill'

const line = (product_id: number, number: number, labels?: number[]) =>
  ({ product_id, number, labels, price: `${product_id}0.00` }) as unknown as IntakeLine

test('what was noted of a garment, and a price that was typed, stay while it is in the cart', () => {
  const [shirt, second, coat, starched] = newGarments([line(1, 2), line(2, 1), line(1, 1, [7])])
  Object.assign(shirt!, { stand_name: 'A-1', price: '0.00' })
  Object.assign(second!, { stand_name: 'A-2', price: '8.00', typed: 1 })
  Object.assign(coat!, { stand_name: 'A-3' })
  Object.assign(starched!, { stand_name: 'A-4' })
  const now = newGarments([line(1, 3), line(1, 1, [7]), line(3, 1)], [shirt!, second!, coat!, starched!])
  expect(now.map(({ stand_name, price }) => `${stand_name} ${price}`)).toEqual(['A-1 10.00', 'A-2 8.00', ' 10.00', 'A-4 10.00', ' 30.00'])
})

test('what was agreed on top of the washing can be kept at its price, though it is dearer now or gone', () => {
  const offered = [
    { id: 1, no: '01', name: '加急', price: '25.00' },
    { id: 2, no: '02', name: '熨烫', price: '10.00' },
  ]
  const agreed = [
    { id: 1, name: '加急', price: '15.00' },
    { id: 3, name: '去毛球', price: '8.00' },
  ]
  expect(addonChoices(offered, agreed).map(({ name, price }) => name + price)).toEqual(['加急15.00', '熨烫10.00', '去毛球8.00'])
})

const reply = (data: unknown) => Promise.resolve({ data: { code: 0, msg: '', data } }) as never

const quote = (full_minus_use_id?: number) =>
  reply({
    real_collect: '9.00',
    used_balance: '0.00',
    full_minus: [],
    full_minus_use_id,
    products: [{ price: '9.00', old_price: '10.00', addons: [] }],
  })

/** A bill for one garment. */
function openBill() {
  for (const list of ['paramList', 'standAddonList'] as const) vi.spyOn(LaundryApi, list).mockReturnValue(reply([]))
  vi.spyOn(ApiCatalogue, 'paymentmethod').mockReturnValue(reply({ payment: [] }))
  vi.spyOn(ScanPayApi, 'paymentDeposits').mockReturnValue(reply({ list: [], awaited: [] }))
  const preview = vi.spyOn(LaundryApi, 'preview').mockReturnValue(quote(7))
  let bill!: ReturnType<typeof useLaundryBill>
  show({ setup: () => ((bill = useLaundryBill({ lines: [line(1, 1)] })), () => null) })
  return { bill, preview }
}

test('whoever taps before the price has come reads it before he pays', async () => {
  const booked = vi.spyOn(LaundryApi, 'postOrder').mockReturnValue(reply({ taken: [] }))
  const { bill } = openBill()
  bill.collect.save()
  await vi.waitFor(() => expect([bill.collect.busy, bill.deposits.left]).toEqual([false, '9.00']))
  expect(booked).not.toHaveBeenCalled()
  bill.collect.save()
  await vi.waitFor(() => expect(booked).toHaveBeenCalledTimes(1))
})

test('a store offer that a mistyped price puts out of reach is asked for again with the right one', async () => {
  const { bill, preview } = openBill()
  await vi.waitFor(() => expect(bill.quote).toBeDefined())
  preview.mockReturnValue(quote())
  await bill.reprice()
  await bill.reprice()
  expect(preview).toHaveBeenLastCalledWith(expect.objectContaining({ full_minus_id: 0 }))
})
