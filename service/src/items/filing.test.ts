import { jsonText } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import { testShop } from '../platform/testing'

const shop = await testShop()
const names = (rows: { name: string }[]) => rows.map(row => row.name).join()

test('categories come in their order; units of no kind measure both', async () => {
  for (const [name, sort, type] of [
    ['护理', 2, 2],
    ['洗护', '', 1],
    ['美甲', 1, 2],
  ] as const)
    await shop.call('/class/post', { id: '', name, sort, type })
  for (const type of ['', 0] as const) expect(names((await shop.call('/class/all', { type })).all)).toBe('洗护,美甲,护理')
  expect(names((await shop.call('/class/all', { type: 2 })).all)).toBe('美甲,护理')

  await shop.call('/unit/post', { name: '瓶', type: 1 })
  await shop.call('/unit/post', { name: '次', type: '' })
  expect(names((await shop.call('/unit/all', { type: 0 })).all)).toBe('瓶,次')
  const { all } = await shop.call('/unit/all', { type: 1 })
  expect(names(all)).toBe('瓶,次')
  // Renamed where goods are edited, it still measures services.
  await shop.call('/unit/post', { id: all[1]!.id, name: '回', type: 1 })
  expect(names((await shop.call('/unit/all', { type: 2 })).all)).toBe('回')
})

test('only stores that share their items see and change each other’s records', async () => {
  const branch = await shop.branch()
  const stranger = await shop.stranger()
  const [first] = (await shop.call('/unit/all')).all
  expect((await branch.call('/unit/all')).all).toHaveLength(2)
  expect((await stranger.call('/unit/all')).all).toHaveLength(0)
  expect(await stranger.reply('/unit/post', { id: first!.id, name: '偷' })).toMatchObject({ code: -1, msg: '数据不存在' })
  expect(await stranger.reply('/unit/del', { id: first!.id })).toMatchObject({ code: -1 })
  await branch.call('/unit/del', { id: first!.id })
  expect((await shop.call('/unit/all')).all).toHaveLength(1)
  expect(await shop.reply('/unit/del', { id: first!.id })).toMatchObject({ code: -1 })
})

test('a label group is saved whole; a label that stays keeps its id, whatever its price and place', async () => {
  const sugar = (...labels: [string, string][]) => jsonText([{ title: '糖度', labels: labels.map(([name, price]) => ({ name, price })) }])
  const saved = async () => (await shop.call('/product/label/list')).list[0]!
  await shop.call('/product/label/form', { name: '奶茶', titles: sugar(['全糖', ''], ['半糖', '0'], ['加蜜', '2.5']) })
  const [whole, , honey] = (await saved()).titles[0]!.labels
  expect([whole!.price, honey!.price]).toEqual(['0.00', '2.50'])

  await shop.call('/product/label/form', { id: (await saved()).id, name: '茶饮', titles: sugar(['加蜜', '3'], ['无糖', ''], ['全糖', '']) })
  const { name, titles } = await saved()
  expect([name, names(titles[0]!.labels)]).toEqual(['茶饮', '加蜜,无糖,全糖'])
  expect(titles[0]!.labels[0]).toEqual({ id: honey!.id, name: '加蜜', price: '3.00' })
  expect(titles[0]!.labels[2]!.id).toBe(whole!.id)
  expect(await shop.reply('/product/label/form', { name: '空', titles: '[]' })).toMatchObject({ code: -1, msg: '请检查标签信息是否完整' })
})
