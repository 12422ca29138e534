import type { SkuRow, SpecForm } from '@velmora/contract/items/products'
import type { JsonText } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import { changedRows, useSpecifications } from './specifications'

/** "颜色:红,蓝 尺码:S" */
function make(text: string) {
  const specs = useSpecifications()
  for (const part of text.split(' ')) {
    const [title = '', values = ''] = part.split(':')
    specs.specAdd()
    const spec = specs.specs.at(-1)!
    spec.title = title
    for (const value of values.split(',')) add(specs, value, spec)
  }
  return specs
}

function add(specs: ReturnType<typeof useSpecifications>, value: string, spec = specs.specs[0]!) {
  spec.itemTitle = value
  return specs.specItemAdd(spec)
}

const names = (specs: ReturnType<typeof useSpecifications>) => specs.specGoods.map(row => row.attr_name).join(' ')

test('each combination has a row, and keeps what was typed while it stays', () => {
  const specs = make('颜色:红,蓝 尺码:S,M')
  expect(names(specs)).toBe('红-S 红-M 蓝-S 蓝-M')
  specs.specGoods.forEach((row, i) => (row.price = String(i + 1)))
  add(specs, 'L', specs.specs[1])
  expect(specs.specGoods.map(row => row.attr_name + row.price).join(' ')).toBe('红-S1 红-M2 红-L 蓝-S3 蓝-M4 蓝-L')
  specs.specItemDel(specs.specs[0]!, specs.specs[0]!.items[0]!)
  expect(specs.specGoods.map(row => row.attr_name + row.price).join(' ')).toBe('蓝-S3 蓝-M4 蓝-L')
  specs.specDel(specs.specs[0]!)
  expect(specs.specGoods.map(row => row.attr_name + row.price).join(' ')).toBe('S M L')
  specs.specDel(specs.specs[0]!)
  expect(specs.specGoods).toEqual([])
})

test('another specification would empty the rows: that is known before it does, also when the item is saved', () => {
  const specs = make('颜色:红,蓝')
  specs.specAdd()
  const size = specs.specs[1]!
  Object.assign(size, { title: '尺码', itemTitle: 'S' })
  expect(specs.emptiesRows(size)).toBe(false)
  for (const field of ['bar_code', 'price'] as const) {
    specs.specGoods[1]![field] = '68'
    expect([specs.emptiesRows(size), specs.emptiesRows({ ...size, itemTitle: '' })]).toEqual([true, false])
    specs.specGoods[1]![field] = ''
  }
  for (const row of specs.specGoods) row.price = '68'
  expect(specs.result()).toBe('请先添加或清空“S”')
  specs.specItemAdd(size)
  expect([names(specs), specs.result()]).toEqual(['红-S 蓝-S', '请填写销售价格'])
})

test('what cannot be told apart later is refused when it is typed', () => {
  const specs = make('颜色:红')
  expect(add(specs, ' 红 ')).toBe('已有相同规格值')
  expect(add(specs, '深-红')).toBe('规格值不能包含“-”')
  expect(add(specs, ' ')).toBeUndefined()
  expect(names(specs)).toBe('红')
  specs.specAdd()
  expect(specs.specAdd()).toBe('请填写规格值')
  const [first, second] = specs.specs
  second!.title = '颜色'
  expect(specs.specInput(second!)).toBe('已有相同规格名')
  first!.title = '颜,色'
  expect(specs.specInput(first!)).toBe('规格名不能包含“,”')
  expect(first!.title).toBe('颜色')
})

test('a batch overwrites only what was typed for all', () => {
  const specs = make('颜色:红,蓝')
  specs.specGoods[0]!.stock = '3'
  specs.batch.price = '68'
  specs.batchSure()
  expect(specs.specGoods.map(row => [row.price, row.stock])).toEqual([
    ['68', '3'],
    ['68', ''],
  ])
  expect(specs.batch.price).toBe('')
})

test('it is saved once names and prices are there', () => {
  expect(useSpecifications().result()).toBe('请添加至少一个规格')
  const specs = make('颜色:红 :S')
  expect(specs.result()).toBe('请填写规格名')
  specs.specs[1]!.title = '尺码'
  expect(specs.result()).toBe('请填写销售价格')
  Object.assign(specs.specGoods[0]!, { price: '68', integral: '100' })
  specs.specAdd()
  specs.specs[2]!.title = '没有值'
  const saved = specs.result() as { attr_title: string; attrs: string }
  expect(saved.attr_title).toBe('颜色,尺码')
  expect(JSON.parse(saved.attrs)).toMatchObject([{ attr_name: '红-S', price: '68', integral: 0 }])
})

test('what was typed and not confirmed is saved too, or refused', () => {
  const specs = make('颜色:红')
  specs.specs[0]!.itemTitle = '蓝'
  specs.batch.price = '68'
  const saved = specs.result() as { attrs: string }
  expect(JSON.parse(saved.attrs)).toMatchObject([
    { attr_name: '红', price: '68' },
    { attr_name: '蓝', price: '68' },
  ])
  specs.specs[0]!.itemTitle = '红'
  expect(specs.result()).toBe('已有相同规格值')
})

test('a loaded item is taken apart, and what its rows lack stays empty', () => {
  const sku = (id: number, attr_name: string) =>
    ({ id, attr_name, attr_title: '颜色,尺码', price: '9.00', vip_price: null, cost: null, stock: 4, bar_code: '', integral: 50 }) as SkuRow
  const specs = useSpecifications()
  specs.mulSpecDealer([sku(1, '红-S'), sku(2, '红-M'), sku(3, '蓝-S-长')])
  expect(specs.specs.map(({ title, items }) => [title, items.map(value => value.title).join()])).toEqual([
    ['颜色', '红,蓝'],
    ['尺码', 'S,M,S-长'],
  ])
  expect(specs.specGoods.map(row => row.id)).toEqual([1, 2, undefined, undefined, undefined, 3])
  expect(specs.specGoods[0]).toMatchObject({ price: '9.00', stock: '4', old_stock: '4', integral_status: true, integral: '50' })
})

test('of what came, only what was changed is sent, with the stock that was shown', () => {
  const specs = useSpecifications()
  const sku = (id: number, attr_name: string) =>
    ({ id, attr_name, attr_title: '颜色', price: '9.00', vip_price: '8.00', cost: null, stock: 4, bar_code: '', integral: 0 }) as SkuRow
  specs.mulSpecDealer([sku(1, '红'), sku(2, '蓝')])
  const saved = () => (specs.result() as { attrs: JsonText<SpecForm[]> }).attrs
  const before = saved()
  specs.specGoods[1]!.stock = '6'
  add(specs, '绿')
  specs.specGoods[2]!.price = '7'
  const sent = changedRows(saved(), before)
  expect(sent.shown_attrs).toBe('["红","蓝"]')
  expect(JSON.parse(sent.attrs!)).toEqual([
    { id: 1, attr_name: '红', old_stock: '4' },
    { id: 2, attr_name: '蓝', old_stock: '4', stock: '6' },
    expect.objectContaining({ attr_name: '绿', price: '7' }),
  ])
})
