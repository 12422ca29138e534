import { jsonText } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import { testShop } from '../platform/testing'
import { audit } from '../sales/settle/audit'
import { moveStock } from '../stock/ledger'

const shop = await testShop()

const add = async (item: object) => (await shop.call('/product/post', { type: 1, price: '10', ...item })).uuid
const itemWith = async (uuid: string) => (await shop.call('/product/info', { uuid }))[0]!
const names = async (query: object) => (await shop.call('/product', query)).list.map(row => [row.name, row.attr_name].join(' ').trim())

const shirt = (...attrs: object[]) => ({ name: '工作服', attr_title: '颜色,尺码', attrs: jsonText(attrs) })

test('a specification keeps its id while it stays, and is given up when it is left out', async () => {
  const uuid = await add(
    shirt({ attr_name: '红-S', price: 68, stock: 5 }, { attr_name: '红-M', price: 70 }, { attr_name: '蓝-S', price: 66 }),
  )
  const [redS, redM, blueS] = await shop.call('/product/info', { uuid })
  expect([redS, redM, blueS].map(row => [row!.attr_name, row!.price, row!.stock])).toEqual([
    ['红-S', '68.00', 5],
    ['红-M', '70.00', 0],
    ['蓝-S', '66.00', 0],
  ])

  // Typed again without its id, renamed, left out, and new.
  await shop.call('/product/post', {
    uuid,
    ...shirt(
      { attr_name: '蓝-M', price: 60 },
      { attr_name: '红-S', price: 69, stock: '' },
      { id: blueS!.id, attr_name: '青-S', price: 65 },
    ),
  })
  const after = await shop.call('/product/info', { uuid })
  expect(after.map(row => [row.attr_name, row.price])).toEqual([
    ['蓝-M', '60.00'],
    ['红-S', '69.00'],
    ['青-S', '65.00'],
  ])
  expect(after.map(row => row.id).slice(1)).toEqual([redS!.id, blueS!.id])
  // Of one that stays, what is not sent stays too; another has no price yet.
  await shop.call('/product/post', {
    uuid,
    attrs: jsonText([{ attr_name: '蓝-M' }, { id: redS!.id, attr_name: '红-S', cost: 30 }, { id: blueS!.id, attr_name: '青-S' }]),
  })
  expect((await shop.call('/product/info', { uuid })).map(row => [row.price, row.cost])).toEqual([
    ['60.00', '0.00'],
    ['69.00', '30.00'],
    ['65.00', '0.00'],
  ])
  expect((await shop.reply('/product/post', { uuid, attrs: jsonText([{ attr_name: '黑-S' }]) })).msg).toBe('请填写销售价格')
  expect(after[1]!.stock).toBe(5)

  const shelf = (ids: number[], status: number) => shop.call('/product/shopon', { ids: jsonText(ids), status })
  await shelf([redM!.id, redS!.id], 1)
  expect((await shop.call('/product/info', { uuid })).map(row => row.shop_on)).toEqual([0, 1, 0])
  await expect(shelf([redM!.id], 1)).rejects.toThrow('已删除')
  await shelf([blueS!.id], 0)
  expect(await names({ shop_on: 1 })).toEqual([])
  const shelveAll = (status: number, name: string) => shop.call('/product/shopon', { ids: '[]', is_all: 1, status, name })
  await expect(shelveAll(1, '没有这个')).rejects.toThrow('已删除')
  await shelveAll(1, '')
  expect((await shop.call('/product/info', { uuid })).every(row => row.shop_on)).toBe(true)
  expect(await names({ shop_on: 1, sell_out: 1 })).not.toEqual([])
  await shelveAll(0, '')
  await expect(shop.call('/product/shopon', { ids: '[]', status: 1 })).rejects.toThrow('请选择商品')

  // A form that was opened before another phone added 青-S takes away 蓝-M alone.
  const shown_attrs = jsonText(['蓝-M', '红-S'])
  await shop.call('/product/post', { uuid, attrs: jsonText([{ id: redS!.id, attr_name: '红-S' }]), shown_attrs })
  expect((await shop.call('/product/info', { uuid })).map(row => row.attr_name)).toEqual(['红-S', '青-S'])
  await shop.call('/product/del', { uuid })
})

test('the stock changes by what was typed, not by what was sold meanwhile', async () => {
  const uuid = await add({ name: '洗发水', stock: 10 })
  const { id, stock } = await itemWith(uuid)
  await shop.inside(shop =>
    moveStock(shop, [{ product_id: id, num: '-3', type_name: '销售', source: 'record', source_id: 1 }], { sale: true }),
  )
  await shop.call('/product/post', { uuid, name: '洗发水', stock, old_stock: stock })
  expect((await itemWith(uuid)).stock).toBe(7)
  await shop.call('/product/post', { uuid, stock: '12.5', old_stock: stock })
  expect((await itemWith(uuid)).stock).toBe(9.5)
  expect(await shop.inside(({ tx }) => audit(tx))).toEqual([])
})

test('what customers bring back is listed again, though it was deleted since', async () => {
  const phone = { name: '二手手机', bar_code: '352220000015001' }
  const uuid = await add({ ...phone, stock: 1 })
  const { id } = await itemWith(uuid)
  const products = jsonText([{ id, number: 1 }])
  const sale = await shop.call('/users/record/consume/fast', { products, payment_method: jsonText([{ id: 4, money: 10 }]) })
  await shop.call('/product/del', { uuid })
  await add(phone)
  await shop.call('/log/refund', { id: sale.id })
  expect((await shop.call('/product', { name: phone.name })).list.map(row => [row.id === id, row.stock, row.bar_code])).toEqual([
    [false, 0, phone.bar_code],
    [true, 1, ''],
  ])
})

test('the catalogue is found by kind, name and barcode, an item in one row', async () => {
  const { uuid } = await itemWith(
    await add({
      ...shirt({ attr_name: '红-S', price: 68, bar_code: '6901', stock: 3 }, { attr_name: '红-M', price: 60, bar_code: '6902', stock: 4 }),
      name: '围裙Pro',
    }),
  )
  await add({ name: '护理', type: 2, sort: 1, integral: 200 })
  await add({ name: '头发护理', type: 2, sort: '' })
  expect(await names({ type: 2 })).toEqual(['护理', '头发护理'])
  expect(await names({ name: '护理', integral: 1 })).toEqual(['护理'])
  expect(await names({ name: '裙p' })).toEqual(['围裙Pro 红-S', '围裙Pro 红-M'])
  expect(await names({ name: '发理' })).toEqual([])
  expect([await names({ name: '红-m' }), await names({ name: '红-m', mergeAttrs: 1 })]).toEqual([['围裙Pro 红-M'], ['围裙Pro 红-S']])
  expect(await names({ page: 2, limit: 2, mergeAttrs: 1, type: 0 })).toHaveLength(2)

  const [whole, ...rest] = (await shop.call('/product', { name: '围裙', mergeAttrs: 1 })).list
  expect([whole, rest]).toMatchObject([{ uuid, price: '68.00', min_price: '60.00', attr_names: '' }, []])
  const [scanned] = (await shop.call('/product', { name: '6902', mergeAttrs: 1 })).list
  expect(scanned).toMatchObject({ uuid, price: '60.00', min_price: '60.00', attr_name: '红-M', attr_names: '红-M' })
  // In the online mall’s shelf its specifications count together.
  expect((await shop.call('/product', { name: '围裙', mergeAttrs: 1, sales: 1 })).list).toMatchObject([{ stock: 7, shop_sales_volume: 0 }])
  expect((await shop.call('/product/info/code', { code: '6902' })).product?.id).toBe(scanned!.id)
  expect((await shop.call('/product/info/code', { code: '69' })).product).toBeNull()
  expect((await shop.call('/product/all/id')).ids).toHaveLength((await shop.call('/product')).total)
})

test('a barcode belongs to one thing, and whoever gives it to another reads to which', async () => {
  const coats = (small: string, medium: string) => ({
    ...shirt({ attr_name: '红-S', price: 68, bar_code: small }, { attr_name: '红-M', price: 60, bar_code: medium }),
    name: '雨衣',
  })
  const uuid = await add(coats('7001', ''))
  await expect(add({ name: '雨伞', bar_code: '7001' })).rejects.toThrow('条码7001已用于“雨衣 红-S”')
  await expect(shop.call('/product/post', { uuid, ...coats('7002', '7002') })).rejects.toThrow('条码7002已用于“雨衣 红-M”')
  await shop.call('/product/post', { uuid, ...coats('', '7001') })
  await shop.call('/product/del', { uuid })
  await add({ name: '雨伞', bar_code: '7001' })
})

test('an item comes with its category, its unit and what can be added to it', async () => {
  await shop.call('/class/post', { name: '洗护', type: 1 })
  await shop.call('/unit/post', { name: '瓶' })
  await shop.call('/product/label/form', { name: '香型', titles: jsonText([{ title: '香型', labels: [{ name: '玫瑰', price: '2' }] }]) })
  const [[category], [unit], [group]] = [
    (await shop.call('/class/all')).all,
    (await shop.call('/unit/all')).all,
    (await shop.call('/product/label/list')).list,
  ]
  const uuid = await add({ name: '沐浴露', class_id: category!.id, unit_id: unit!.id, label_group_id: group!.id })
  const whole = { class: { name: '洗护' }, unit: { name: '瓶' }, label_group: group }
  expect(await itemWith(uuid)).toMatchObject(whole)
  expect((await shop.call('/product', { class_id: category!.id })).list).toMatchObject([whole])
  await shop.call('/class/del', { id: category!.id })
  expect(await itemWith(uuid)).toMatchObject({ class_id: null, class: null })
})

test('each right is asked for, and a cost is kept from those who may not see it', async () => {
  const uuid = await add({ name: '精油', cost: 30, describe: '50ml' })
  const reader = await shop.operator()
  const editor = await shop.operator('editProduct')
  const adder = await shop.operator('addProduct')
  await expect(editor.call('/product/post', { type: 1, name: '新', price: 1 })).rejects.toThrow('您无此权限')
  await expect(adder.call('/product/post', { uuid, price: 1 })).rejects.toThrow('您无此权限')
  await expect(adder.call('/product/del', { uuid })).rejects.toThrow('您无此权限')
  await expect(editor.call('/product/shopon', { ids: '[1]', status: 1 })).rejects.toThrow('您无此权限')
  expect((await reader.call('/product/info', { uuid }))[0]!.cost).toBeNull()

  await editor.call('/product/post', { uuid, price: 99, cost: '' })
  expect(await itemWith(uuid)).toMatchObject({ price: '99.00', cost: '30.00', describe: '50ml' })
})

test('a chain shares its catalogue, each store with its own stock; other shops see nothing', async () => {
  const uuid = await add({ name: '面膜', stock: 3 })
  const branch = await shop.branch()
  expect((await branch.call('/product/info', { uuid }))[0]!.stock).toBe(0)
  await expect(branch.call('/product/del', { uuid })).rejects.toThrow('还有3件库存')
  const red = { attr_name: '红-S', price: 68 }
  const shirts = await add(shirt(red, { attr_name: '红-M', price: 68, stock: 4 }))
  await expect(branch.call('/product/post', { uuid: shirts, ...shirt(red) })).rejects.toThrow('还有4件红-M库存')
  const stranger = await shop.stranger()
  await expect(stranger.call('/product/post', { uuid, name: '偷' })).rejects.toThrow('已删除')
  expect((await stranger.call('/product')).total).toBe(0)
})

test.each([
  ['no name', { name: ' ' }, '请输入名称'],
  ['no price', { price: '' }, '请输入销售价格'],
  ['a negative price', { price: -1 }, '请输入正确的数值'],
  ['a box without services', { is_taohe: 1 }, '请输入服务次数'],
  ['a category of nobody', { class_id: 999 }, '数据不存在'],
  ['a freight template of nobody', { freight_id: 999 }, '数据不存在'],
  ['specifications that cannot be told apart', shirt({ attr_name: '红-S', price: 1 }, { attr_name: '红-S', price: 2 }), '已有相同规格值'],
  ['a value with the sign that joins them', shirt({ attr_name: '红-S-长', price: 1 }), '规格值不能包含'],
  ['one of them without a price', shirt({ attr_name: '红-S', price: 1 }, { attr_name: '红-M' }), '请填写销售价格'],
])('%s is refused', async (_, item, message) => {
  await expect(add({ name: '有误', ...item })).rejects.toThrow(message)
})

test('a barcode is made with its check digit', async () => {
  const { barcode } = await shop.call('/product/barcode')
  expect(barcode).toMatch(/^20\d{11}$/)
  expect([...barcode].reduce((sum, digit, i) => sum + Number(digit) * (i % 2 ? 3 : 1), 0) % 10).toBe(0)
})
