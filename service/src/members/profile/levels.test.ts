import { jsonText, type Id } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import { card_types } from '../../cards/schema'
import { testShop } from '../../platform/testing'

const shop = await testShop()
const item = async (type: 1 | 2, name: string) => {
  await shop.call('/product/post', { type, name, price: '100' })
  return (await shop.call('/product', { name })).list[0]!.id
}
const [soap, cut, wash] = [await item(1, '香皂'), await item(2, '理发'), await item(2, '洗头')]
const gold = { name: '金卡', goods_radio: 95, service_radio: 90, zd_radio: 0, zk_switch: 0, self_advance: 0, money: '' }
const save = (fields: object = {}, product_ids: object[] = []) =>
  shop.reply('/levelSet/save', { ...gold, level_id: '', product_ids: jsonText(product_ids), ...fields })
const rate = (product_id: Id, radio: unknown) => ({ product_id, type: 0, radio, price: '' })
const price = (product_id: Id, price: unknown) => ({ product_id, type: 1, price, radio: '' })
const levels = () => shop.call('/levelSet/levelList')

test('a grade keeps the overrides that were sent and have a value', async () => {
  const stranger = await shop.stranger()
  await stranger.call('/product/post', { type: 1, name: '别家', price: '1' })
  const foreign = (await stranger.call('/product')).list[0]!.id
  await save({}, [price(soap, '50'), rate(cut, 85), rate(wash, 0), price(foreign, '1')])
  const [level] = await levels()
  expect(level).toMatchObject({ name: '金卡', goods_radio: 95, zd_radio: 100, total: 2 })
  const { id: level_id } = level!

  const { list } = await shop.call('/levelSet/list', { type: 2, level_id })
  expect(Object.fromEntries(list.data.map(row => [row.id, row.level_set]))).toEqual({
    [cut]: { type: 0, radio: 85, price: null },
    [wash]: { type: null, radio: null, price: null },
  })

  // An item that is not sold any more keeps its price for the day that it comes back.
  await shop.call('/product/del', { uuid: (await shop.call('/product', { name: '香皂' })).list[0]!.uuid })
  await save({ level_id }, [price(soap, '45.5'), price(cut, '')])
  expect((await shop.call('/levelSet/info', { id: level_id })).products).toEqual([
    { product_id: soap, type: 1, price: '45.50', radio: null },
  ])
})

test('what a form does not say of a grade stays', async () => {
  await save({ name: '银卡' }, [rate(cut, 85), rate(wash, 70)])
  const { id: level_id } = (await levels()).find(({ name }) => name === '银卡')!
  const saveLevel = (fields: object) => shop.reply('/levelSet/save', { level_id, ...fields })
  await saveLevel({ service_radio: 80 })
  await saveLevel({ goods_radio: 70, changed_products: jsonText([price(wash, '')]) })
  expect((await saveLevel({})).msg).toBe('保存成功')
  expect(await shop.call('/levelSet/info', { id: level_id })).toMatchObject({
    name: '银卡',
    service_radio: 80,
    goods_radio: 70,
    products: [{ product_id: cut, radio: 85 }],
  })
  expect((await saveLevel({ self_advance: 1 })).msg).toBe('请输入消费金额')
  await saveLevel({ self_advance: 1, money: '500' })
  expect((await saveLevel({ money: '' })).msg).toBe('请输入消费金额')
  await shop.call('/levelSet/del', { id: level_id })
})

test.each([
  [{ name: ' ' }, '请输入等级名称'],
  [{ goods_radio: 101 }, '折扣力度不能大于10'],
  [{ goods_radio: 88.8 }, '折扣最多保留一位小数'],
  [{ self_advance: 1, money: '0' }, '请输入消费金额'],
  [{ level_id: 1 }, '数据不存在'],
])('%j: %s', async (fields, msg) => expect((await save(fields)).msg).toBe(msg))

test('members get a grade when they are chosen, keep it when they are not, and lose it with the grade', async () => {
  const people = []
  for (const name of ['王芳', '李娜']) people.push((await shop.call('/users/post', { name })).users_id)
  const level_id = (await levels())[0]!.id
  const grades = async () => (await shop.call('/levelSet/usersList', { limit: 50 })).list.data.map(({ level }) => level.name)
  await save({ level_id, users_ids: people.join() })
  await save({ level_id, users_ids: '' })
  expect(await grades()).toEqual(['金卡', '金卡'])
  const clerk = await shop.operator('memberLevel')
  const sent = { ...gold, level_id, product_ids: jsonText([]), users_ids: String(people[0]) }
  expect((await clerk.reply('/levelSet/save', sent)).msg).toBe('您无此权限')
  expect((await (await shop.stranger()).reply('/levelSet/del', { id: level_id })).msg).toBe('数据不存在')
  await shop.call('/levelSet/del', { id: level_id })
  expect([await grades(), await levels()]).toEqual([[undefined, undefined], []])
})

test('a card whose grade has been deleted takes nobody’s away', async () => {
  for (const name of ['旧卡', '银卡']) await save({ name })
  const [old, silver] = (await levels()).map(({ id }) => id) as [Id, Id]
  const [type] = await shop.service.db
    .insert(card_types)
    .values({ store_id: shop.store, type: 2, name: '储值卡', price: '100', usable: '100', level_id: old })
    .returning()
  await shop.call('/levelSet/del', { id: old })
  const { users_id } = await shop.call('/users/post', { name: '孙怡', level_id: silver })
  await shop.call('/users/card/post', { users_id, card_id: type!.id, real_collect: 100, level_type: 2 })
  expect((await shop.call('/users/info', { id: users_id })).user.level_id).toBe(silver)
})

test('a deduction password: an empty one keeps what there is, switching off asks for nothing', async () => {
  const { users_id } = await shop.call('/users/post', { name: '赵敏' })
  const setPassword = async (password: string, password_open: 1 | 2) =>
    (await shop.reply('/users/password', { users_id, password, password_open })).msg
  expect([
    await setPassword('', 2),
    await setPassword('12345', 2),
    await setPassword('123456', 2),
    await setPassword('123', 1),
    await setPassword('', 2),
  ]).toEqual(['密码不能为空', '密码格式不正确', '', '', ''])
  expect((await shop.call('/users/info', { id: users_id })).user.password_open).toBe(2)
})
