import { expect, test, vi } from 'vitest'
import { ApiCatalogue } from '@/api/catalogue'
import type { CartLine } from '@/items/choose/useCart'
import { show } from '@/platform/testing'
import { withEarnings, type LineStaff } from '@/staff/lineStaff'
import { heldLines, saleLines, serveAll, staffOfLines, type SaleLine } from './saleLine'
import SaleLineEditor from './SaleLineEditor.vue'

const who = (id: number, overrides: Partial<LineStaff> = {}): LineStaff => ({ id, name: `${id}`, ...overrides })
const line = (...staff: LineStaff[]): SaleLine => ({ id: 9, name: '剪发', price: '68.00', number: 2, staff })

test('what is served unit by unit has a line for each, as long as a bill has room for them', () => {
  const numbers = (number: number) => saleLines([{ id: 9, price: '1.00', number } as CartLine], true).map(line => line.number)
  expect([numbers(2.5), numbers(501)]).toEqual([[1, 1, 0.5], [501]])
})

test('whoever serves the whole bill is on every line, whoever no longer does on none', () => {
  const lines = [line(who(1, { money: '5' }), who(2)), line(), line(who(3))]
  serveAll(lines, [who(1, { is_zd: '1' }), who(4)], [who(2)])
  expect(lines.map(({ staff }) => staff.map(one => `${one.id}${one.is_zd ? '!' : ''}`))).toEqual([
    ['1!', '4'],
    ['1!', '4'],
    ['3', '1!', '4'],
  ])
  const named = [line(who(1, { money: '5' }), who(3))]
  serveAll(named, [who(1, { is_zd: '1' }), who(4)], [], true)
  expect(named[0]!.staff).toMatchObject([{ id: 1, money: '5' }, { id: 3 }, { id: 4 }])
})

test('choices travel as numbers, commissions with whether they were typed', () => {
  const rows = JSON.parse(
    staffOfLines([{ ...line(who(3)), number: 0 }, line(who(1, { is_zd: '1', self: 1, money: '20', typed: 1 }), who(2, { money: 0 }))]),
  )
  expect(rows).toMatchObject([
    { product_id: 9, product_price: '68.00', number: 2, staff_id: 1, is_zd: 1, self: 1, money: '20', typed: 1 },
    { staff_id: 2, is_zd: 0, self: 0, money: '0', typed: 0 },
  ])
})

test('a bill that is put aside keeps what was chosen with its items', () => {
  expect(JSON.parse(heldLines([{ ...line(), addons: [{ id: 3, name: '珍珠', price: '2.00' }] }]))).toMatchObject([
    { product_id: 9, addons: [3] },
  ])
})

test('an answer that comes late brings nobody back, and changes no typed amount', () => {
  const earned = [who(1, { money: '5' }), who(2, { money: '5' }), who(3, { money: '5' })]
  expect(withEarnings([who(2, { money: '20', typed: 1 }), who(3)], earned)).toMatchObject([
    { id: 2, money: '20' },
    { id: 3, money: '5' },
  ])
})

test.each([
  ['0.6', 0.6],
  ['0', 1],
])('of a line that is corrected to %s, %s are sold', (typed, number) => {
  vi.spyOn(ApiCatalogue, 'staff').mockResolvedValue(false)
  const done = vi.fn()
  const { element, tap } = show(SaleLineEditor, { line: line(), bill: vi.fn(), onDone: done })
  const field = element.querySelector<HTMLInputElement>('.count input')!
  field.value = typed
  field.dispatchEvent(new Event('input'))
  tap('确定')
  expect(done).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ number }))
})
