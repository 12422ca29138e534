import { expect, test } from 'vitest'
import { product } from '../../items/schema'
import { hashPassword } from '../../platform/http/session'
import { admin } from '../../platform/schema'
import { testShop } from '../../platform/testing'
import { deposit } from '../schema'

const shop = await testShop()
const stranger = await shop.stranger()
const { users_id } = await shop.call('/users/post', { id: '', name: '王芳' })

test('a field belongs to the store: it is offered to all, and goes with what all have in it', async () => {
  const { id } = await shop.call('/users/field/post/one', { id: '', name: '介绍人' })
  const car = await shop.call('/users/field/post/one', { id: '', name: '油品', type: 3 })
  const values = JSON.stringify([
    { id, name: '介绍人', value: '李娜' },
    { id: car.id, value: '不属于会员' },
  ])
  const cars = JSON.stringify([{ license: '浙A12345', field: [{ id: car.id, value: '95号' }] }, { license: '' }])
  await shop.call('/users/post', { id: users_id, field: values, cars })
  expect((await shop.call('/users/info', { id: users_id })).field).toEqual([{ id, name: '介绍人', type: 1, value: '李娜' }])
  expect(await shop.call('/users/cars', { user_id: users_id })).toMatchObject([
    { license: '浙A12345', nianjian: '', field: [{ value: '95号' }] },
  ])

  // A form that is saved again brings the same plate.
  await shop.call('/users/post', { id: users_id, cars: JSON.stringify([{ license: '浙A12345', model: '轿车', nianjian: '2027-01-01' }]) })
  expect(await shop.call('/users/cars', { user_id: users_id })).toMatchObject([
    { model: '轿车', nianjian: '2027-01-01', field: [{ value: '95号' }] },
  ])

  expect((await stranger.reply('/users/field/del', { id })).msg).toBe('数据不存在')
  await shop.call('/users/field/del', { id })
  expect((await shop.call('/users/info', { id: users_id })).field).toEqual([])
  expect((await shop.call('/users/field', { type: 3 })).list).toHaveLength(1)
})

test('notes hold a text, pictures or both', async () => {
  expect((await shop.reply('/users/track/post', { users_id, id: '', content: ' ', images: '' })).msg).toBe('请输入跟进记录/添加图片')
  await shop.call('/users/track/post', { users_id, id: '', content: '', images: '/a.png,/b.png' })
  await shop.call('/users/track/post', { users_id, id: '', content: '喜欢安静' })
  const { all } = await shop.call('/users/track/all', { users_id })
  expect(all.map(({ content, images_arr }) => [content, images_arr])).toEqual([
    ['喜欢安静', []],
    ['', ['/a.png', '/b.png']],
  ])

  const { id } = all[1]!
  await shop.call('/users/track/post', { users_id, id, content: '照片已发', images: '' })
  expect(await shop.call('/users/track/info', { id })).toMatchObject({ content: '照片已发', images_arr: [] })
  for (const path of ['/users/track/all', '/users/track/info', '/users/track/del'] as const)
    expect((await stranger.reply(path, { id, users_id })).msg).toBe('数据不存在')
  await shop.call('/users/track/del', { id })
  expect((await shop.call('/users/track/all', { users_id })).all).toHaveLength(1)
})

test('goods are left and taken out in parts, never more than there are', async () => {
  const add = async (name: string, type: 1 | 2) =>
    (await shop.service.db.insert(product).values({ store_id: shop.store, uuid: name, type, name, price: '25' }).returning())[0]!.id
  const [oil, wash, haircut] = [await add('精油', 1), await add('洗发水', 1), await add('理发', 2)]
  const book = (type: number, products: object[], remark = '') =>
    shop.reply('/stash/form', { user_id: users_id, type: String(type), products: JSON.stringify(products), remark })
  const left = async () =>
    (await shop.call('/stash/index', { user_id: users_id })).map(({ number, product }) => `${product.name} ${number}`)

  expect(
    (
      await book(
        1,
        [
          { id: oil, number: 3 },
          { id: wash, number: '1.5' },
        ],
        '放在二号柜',
      )
    ).code,
  ).toBe(0)
  expect((await book(2, [{ id: oil, number: 2 }])).code).toBe(0)
  const refused: [number, object[], string][] = [
    [1, [], '请选择商品'],
    [1, [{ id: oil, number: 0 }], '请输入正确的数量'],
    [1, [{ id: oil, number: -1 }], '请输入正确的数量'],
    [1, [{ id: haircut, number: 1 }], '数据不存在'],
    [2, [{ id: haircut, number: 1 }], '数据不存在'],
    [
      2,
      [
        { id: wash, number: 1 },
        { id: oil, number: 2 },
      ],
      '剩余数量不足',
    ],
    [
      2,
      [
        { id: oil, number: 1 },
        { id: oil, number: 1 },
      ],
      '剩余数量不足',
    ],
  ]
  for (const [type, products, msg] of refused) expect(await book(type, products)).toMatchObject({ code: -1, msg })
  const taken = { user_id: users_id, type: '2', products: JSON.stringify([{ id: oil, number: 1 }]) }
  expect((await stranger.reply('/stash/form', taken)).msg).toBe('数据不存在')
  expect(await left()).toEqual(['洗发水 1.5', '精油 1'])

  const fetched = await shop.atOnceIn(deposit, ...[1, 2].map(() => () => book(2, [{ id: oil, number: 1 }])))
  expect(fetched.map(({ msg }) => msg).toSorted()).toEqual(['', '剩余数量不足'])
  expect(await left()).toEqual(['洗发水 1.5'])
  const { list, total } = await shop.call('/stash/history', { user_id: users_id, limit: 2 })
  expect([total, list.map(({ type, product, number }) => [type, product.name, number])]).toEqual([
    4,
    [
      [2, '精油', 1],
      [2, '精油', 2],
    ],
  ])
})

test('deleting a member takes the password, and he comes back with what he had', async () => {
  const refused = await shop.reply('/users/del', { id: users_id, password: 'wrong' })
  expect(refused.msg).toBe('密码错误')
  await shop.service.db.update(admin).set({ password_hash: await hashPassword('right') })
  await shop.call('/users/del', { id: users_id, password: 'right' })
  expect((await shop.call('/users')).all_number).toBe(0)
  expect((await shop.call('/users', { is_delete: 1 })).list).toMatchObject([{ id: users_id }])
  expect((await shop.reply('/users/info', { id: users_id })).msg).toBe('数据不存在')
  expect((await stranger.reply('/users/restore', { ids: users_id })).msg).toBe('数据不存在')
  await shop.call('/users/restore', { ids: users_id })
  expect((await shop.call('/users')).list).toMatchObject([{ id: users_id, name: '王芳' }])
})
