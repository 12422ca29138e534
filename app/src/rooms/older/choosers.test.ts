import { beforeEach, expect, test, vi } from 'vitest'
import { ApiCatalogue, HandCardApi } from '@/api/catalogue'
import employeeAddition from '@/pages/tabbar/home/Roomandtableconsumption/employeeAddition.vue'
import selectStaff from '@/pages/tabbar/home/Roomandtableconsumption/selectStaff.vue'
import shop from '@/pages/tabbar/home/Roomandtableconsumption/shop.vue'
import { show } from '@/platform/testing'

const reply = (data: unknown) => Promise.resolve({ data: { code: 0, msg: '', data } }) as never
const posted = vi.spyOn(ApiCatalogue, 'roomconsumepost')
const ordered = vi.spyOn(HandCardApi, 'handcardOrder')
const added = vi.spyOn(ApiCatalogue, 'roomconsumeaddorder')
beforeEach(() => {
  for (const spy of [posted, ordered, added]) spy.mockReset().mockReturnValue(reply(null))
  vi.spyOn(ApiCatalogue, 'staff').mockReturnValue(reply({ all: [1, 2].map(id => ({ id, name: `员工${id}`, avatar: '', mobile: '' })) }))
  vi.spyOn(ApiCatalogue, 'classAll').mockReturnValue(reply({ all: [] }))
})

const line = (product_id: number, staffs: object[] = []) => ({ product_id, number: 1, addons: [], staffs })
const before = { staff_id: 1, is_zd: 1, staff_name: '员工1', staff: { id: 1, name: '员工1' }, products: [line(7)] }
const order = (extra: object) => ({ id: 3, room_id: 4, revision: 5, products: [], post_data: { products: [], artificers: [] }, ...extra })
const two = {
  products: [line(7), line(8)],
  post_data: { artificers: [], products: [7, 8].map(product_id => ({ product_id, number: 1, staff: [] })) },
}
const chosen = [{ staff_id: 1, is_zd: 1 }]

/** Confirms what is ticked already. */
async function confirm(page: object, beneath: object, query: object) {
  const { element, tap } = show(page, {}, beneath, { list: JSON.stringify([before]), ...query })
  await vi.waitFor(() => expect(element.textContent).toContain('员工1'))
  tap('确定')
}

test.each([
  [
    'the technicians of a room',
    'parent',
    order({}),
    { artificers: [{ ...chosen[0], products: [{ product_id: 7, number: 1, addons: [] }] }] },
  ],
  ['all lines', 'parent', order(two), { products: [7, 8].map(product_id => ({ product_id, number: 1, staff: chosen })) }],
  ['one line', 'line', order(two), { products: [7, 8].map(id => ({ product_id: id, number: 1, staff: id === 8 ? chosen : [] })) }],
])('whoever was chosen for %s is saved with the order', async (_, type, room_consume, saved) => {
  await confirm(selectStaff, { room_consume, consume: { id: 9, users_id: '' } }, { toPage: 'details', type, indx: 1 })
  await vi.waitFor(() => expect(posted).toHaveBeenCalledTimes(1))
  expect(JSON.parse(posted.mock.calls[0]![0].rooms)).toEqual([{ room_id: 4, edit: 1, id: 3, revision: 5, ...saved }])
})

test('only the chosen line of a hand card gets other staff', async () => {
  const handCardList = [{ id: 6, current_order_id: 2, order: { revision: 1, product: [line(7, [{ staff_id: 2, is_zd: 0 }]), line(8)] } }]
  await confirm(selectStaff, { handCardList }, { toPage: 'details', type: 'roomFindHand', index: 0, indx: 1 })
  await vi.waitFor(() => expect(ordered).toHaveBeenCalledTimes(1))
  const { products, ...rest } = ordered.mock.calls[0]![0]
  expect(rest).toEqual({ hand_card_id: 6, operate: 'order', order_id: 2, revision: 1 })
  expect(JSON.parse(products!)).toMatchObject([{ staffs: [{ staff_id: 2 }] }, { staffs: chosen }])
})

test('technicians keep the items that they serve', async () => {
  const beneath = { room_consume: order({}) as { artificers?: object[] } }
  await confirm(employeeAddition, beneath, {})
  expect(beneath.room_consume.artificers).toMatchObject([{ staff: { id: 1 }, products: [{ product_id: 7 }] }])
})

test('items are added to what runs in a room, also to what is there already', async () => {
  const items = [7, 8].map(id => ({ id, uuid: String(id), name: `项目${id}`, attr_name: '', price: '10.00' }))
  vi.spyOn(ApiCatalogue, 'product').mockReturnValue(reply({ list: items, total: 2, current_page: 1 }))
  const list = JSON.stringify([{ ...line(7), product: { id: 7 }, total: '9.00' }])
  const beneath = { room_consume: {} }
  const { element, tap } = show(shop, {}, beneath, { type: 1, room_id: 4, list })
  await vi.waitFor(() => expect(element.textContent).toContain('项目8'))
  for (const plus of element.querySelectorAll<HTMLElement>('[aria-label^=增加]')) plus.click()
  tap('选好了')
  await vi.waitFor(() =>
    expect(beneath.room_consume).toMatchObject({ total: '28.00', products: [{ number: 2 }, { product_id: 8, number: 1 }] }),
  )
  expect(JSON.parse(added.mock.calls[0]![0].products)).toEqual([7, 8].map(product_id => ({ product_id, number: 1 })))
})
