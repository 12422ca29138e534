import { expect, test } from 'vitest'
import { exampleShop } from '../testing'

const { shop, T, H, A, X, label } = await exampleShop()
const page = { page: 1, limit: 30 }

test('a held bill keeps its lines with their labels and staff, and is priced anew when it is taken up', async () => {
  const staffs = [{ id: A, is_zd: 1, self: 0 }]
  const products = [
    { product_id: H, number: 2, addons: [label], staffs },
    { product_id: T, number: 1, addons: [], staffs: [] },
  ]
  const texts = { order_no: '7', car_number: '浙A12345', remark: '等人', order_remark: '少冰' }
  const { id } = await shop.call('/stash/create', { type: 1, user_id: X, products: JSON.stringify(products), ...texts })
  const { list } = await shop.call('/stash/list', page)
  expect(list).toMatchObject([
    {
      id,
      type: 1,
      user_id: X,
      user: { name: 'X' },
      ...texts,
      order_products: [
        {
          number: 2,
          product: { id: H, price: '25.00' },
          addons: [{ id: label, price: '2.00' }],
          staffs: [{ staff_id: A, name: 'A', is_zd: 1 }],
        },
        { number: 1, product: { id: T } },
      ],
    },
  ])

  // Held once more, it stays one bill.
  expect(await shop.call('/stash/create', { id, type: 2, money: '66', staffs: JSON.stringify(staffs) })).toEqual({ id })
  expect((await shop.call('/stash/list', page)).list).toMatchObject([
    { id, type: 2, money: '66.00', order_products: [], staffs: [{ is_zd: 1, staff: { id: A } }] },
  ])

  const elsewhere = await shop.stranger()
  const { id: theirs } = await elsewhere.call('/stash/create', { type: 1, products: JSON.stringify(products) })
  expect((await elsewhere.call('/stash/list', page)).list).toMatchObject([
    { id: theirs, order_products: [{ product: null, addons: [], staffs: [] }, { product: null }] },
  ])
  await elsewhere.call('/stash/delete', { id })
  await elsewhere.call('/users/record/consume/fast', { money: 66, stash_id: id, payment_method: '[{"id":4,"money":66}]' })
  expect((await shop.call('/stash/list', page)).total).toBe(1)
  await shop.call('/users/record/consume/fast', { money: 66, stash_id: id, payment_method: '[{"id":4,"money":66}]' })
  expect((await shop.call('/stash/list', page)).total).toBe(0)
  // Nobody learns what became of the bills of others.
  const again = { id, type: 2, money: '66' }
  expect((await shop.reply('/stash/create', again)).msg).toBe('该订单已结账')
  expect((await elsewhere.reply('/stash/create', again)).code).toBe(0)
})
