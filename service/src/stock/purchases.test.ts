import { jsonText } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import { testShop } from '../platform/testing'
import { audit } from '../sales/settle/audit'
import { goodsIn } from './testing'

const shop = await testShop()
shop.setTime('2026-03-04T10:00:00')
const [cash, credit] = [4, 5]
const audited = () => shop.inside(({ tx }) => audit(tx))

const soap = await goodsIn(shop, '香皂', { stock: 10 })
const cream = await goodsIn(shop, '面霜')

async function supplier(name: string, arrears = '') {
  await shop.call('/supplier/post', { id: '', name, contacts: '王', arrears })
  return (await shop.call('/supplier', { limit: 999 })).list.find(row => row.name === name)!.id
}
const owed = async (id: number) => (await shop.call('/supplier/info', { id })).info.arrears
const ledger = async (supplier_id: number, extra = {}) => await shop.call('/supplier/reconciliation', { supplier_id, ...extra })

const bill = (supplier_id: number, extra: object = {}) => ({
  type: 1,
  supplier_id,
  payment_id: credit,
  discount: '0',
  other_fees: '0',
  current_arrears: '100',
  time: '2026-3-4',
  remarks: '',
  products: jsonText([{ product_id: soap.id, number: '12.5', cost: '8' }]),
  ...extra,
})
const documents = (type = 1, status = 0, extra = {}) => shop.call('/purchase', { type, status, ...extra })

test('a purchase on credit raises stock and debt; voided it lowers both, and is still read from the ledger once deleted', async () => {
  const id = await supplier('晨光日化', '50')
  await shop.call('/purchase/post', bill(id, { discount: '10', other_fees: '5.5', current_arrears: '60' }))
  expect([await soap.left(), await owed(id)]).toEqual([22.5, '110.00'])
  const [row] = (await documents()).list
  expect(row).toEqual({
    id: row!.id,
    order_no: `CG20260304${row!.id}`,
    created_at: '2026-03-04',
    supplier: { name: '晨光日化' },
    actual: '95.50',
  })
  const purchase = { id: row!.id }
  expect((await shop.call('/purchase/info', purchase)).info).toMatchObject({
    status: 0,
    time: Date.parse('2026-03-04T00:00:00') / 1000,
    payment: { name: '欠款' },
    admin: { is_admin: 1 },
    product_number: 12.5,
    discount: '10.00',
    other_fees: '5.50',
    current_arrears: '60.00',
    products: [{ product: { name: '香皂' }, number: 12.5, price: '8.00', total: '100.00' }],
  })

  expect(await shop.reply('/purchase/del', purchase)).toMatchObject({ code: -1, msg: '请先作废该单据' })
  // Some of it has been sold meanwhile: a mistyped purchase can be voided all the same.
  await shop.call(
    '/purchase/post',
    bill(id, { type: 2, payment_id: cash, products: jsonText([{ product_id: soap.id, number: 12, cost: 8 }]) }),
  )
  expect(await shop.call('/purchase/tovoid', purchase)).toBeNull()
  expect([await soap.left(), await owed(id)]).toEqual([-2, '50.00'])
  expect(await shop.reply('/purchase/tovoid', purchase)).toMatchObject({ code: -1, msg: '该单据已作废' })
  await shop.call('/purchase/del', purchase)
  expect((await documents(1, 1)).list).toEqual([])
  expect((await shop.call('/purchase/info', purchase)).info.status).toBe(1)

  const { list } = await ledger(id)
  expect(list.list.map(row => [row.type, row.pay_money, row.payment_method?.name, row.current_arrears, row.after_arrears])).toEqual([
    [4, '95.50', undefined, '0.00', '50.00'],
    [3, '96.00', '现金', '0.00', '110.00'],
    [1, '95.50', '欠款', '60.00', '110.00'],
  ])
  expect(await audited()).toEqual([])
})

test('a debt is repaid once and never beyond what is owed; what comes back after that, the supplier owes', async () => {
  const id = await supplier('云裳')
  await shop.call('/purchase/post', bill(id))
  const pay = (paid_in: string, payment_id = cash) => shop.reply('/supplier/reconciliation/post', { supplier_id: id, payment_id, paid_in })
  expect(await pay('100.01')).toMatchObject({ code: -1, msg: '已超过欠款金额' })
  expect((await pay('10', credit)).code).toBe(-1)
  expect((await pay('0')).msg).toBe('请输入还款金额')
  expect(await shop.reply('/supplier/del', { id })).toMatchObject({ code: -1, msg: '与该供应商还有欠款未结清，不能删除' })
  shop.setTime('2026-03-05T10:00:00')
  expect(await pay('100')).toMatchObject({ code: 0, msg: '还款成功' })
  await shop.call('/supplier/del', { id })

  const [purchase] = (await documents(1, 0, { supplier_id: id })).list
  expect(purchase!.supplier.name).toBe('云裳')
  await shop.call('/purchase/tovoid', { id: purchase!.id })
  // He is back, since he owes the store.
  expect(await owed(id)).toBe('-100.00')
  expect(await ledger(id, { start_time: '2026-03-05', end_time: '2026-03-05' })).toMatchObject({
    before: '100.00',
    meet: '-100.00',
    paid_in: '100.00',
    arrears: '-100.00',
    list: { total: 2 },
  })
  expect((await ledger(id, { end_time: '2026-03-04' })).arrears).toBe('100.00')
  await shop.call('/supplier/post', { id, name: '云裳日化', contacts: '李', arrears: '999' })
  expect(await owed(id)).toBe('-100.00')
  expect(await audited()).toEqual([])
})

test('what is no amount, adds up to less than nothing or belongs to others is refused', async () => {
  const id = await supplier('美源')
  await shop.call('/purchase/post', bill(id, { payment_id: cash }))
  const products = (...lines: object[]) => ({ products: jsonText(lines) })
  const [left, before] = [await soap.left(), (await documents()).total]
  for (const [sent, msg] of [
    [products(), '请选择入库商品'],
    [products({ product_id: soap.id, number: 0, cost: 8 }), '请选择入库商品'],
    [products({ product_id: soap.id, number: '', cost: 8 }), '请输入商品数量'],
    [products({ product_id: soap.id, number: -1, cost: 8 }), '请输入正确的数值'],
    [products({ product_id: soap.id, number: 1, cost: '' }), '请输入商品单价'],
    [{ discount: '100.01' }, '优惠金额不能大于商品总价'],
    [{ current_arrears: '100.01' }, '欠款金额不能大于合计金额'],
    [{ current_arrears: '' }, '请输入欠款金额'],
    [{ payment_id: '' }, '请选择支付方式'],
    [{ type: 2, payment_id: cash, ...products({ product_id: cream.id, number: 1, cost: 8 }) }, '“面霜”库存不足'],
  ] as const) {
    expect(await shop.reply('/purchase/post', bill(id, sent)), JSON.stringify(sent)).toMatchObject({ code: -1, msg })
  }
  const stranger = await shop.stranger()
  const theirs = await goodsIn(stranger, '香皂')
  expect((await shop.reply('/purchase/post', bill(id, products({ product_id: theirs.id, number: 1, cost: 1 })))).code).toBe(-1)
  expect(await stranger.reply('/purchase/post', bill(id))).toMatchObject({ code: -1, msg: '数据不存在' })
  const [row] = (await documents()).list
  for (const path of ['/purchase/info', '/purchase/tovoid', '/purchase/del'] as const)
    expect(await stranger.reply(path, { id: row!.id }), path).toMatchObject({ code: -1, msg: '数据不存在' })
  expect([await soap.left(), (await documents()).total, await owed(id)]).toEqual([left, before, '0.00'])
  await shop.call('/purchase/post', bill(id, { type: 2, current_arrears: '8', ...products({ product_id: soap.id, number: 1, cost: 8 }) }))
  expect(await owed(id)).toBe('-8.00')
  await shop.call('/purchase/tovoid', { id: row!.id })
})

test('who may not know costs buys at those of the catalogue, and owes all of it unless he says otherwise', async () => {
  const id = await supplier('无价')
  const keeper = await shop.operator('warehousing', 'queryStock', 'buyCount')
  const products = jsonText([{ product_id: cream.id, number: 3, cost: null }])
  await keeper.call('/purchase/post', bill(id, { products, current_arrears: '' }))
  expect(await owed(id)).toBe('24.00')
  await keeper.call('/purchase/post', bill(id, { products, current_arrears: '4' }))
  expect(await owed(id)).toBe('28.00')

  const { list } = await keeper.call('/purchase', { type: 1, status: 0, supplier_id: id })
  expect(list.map(row => row.actual)).toEqual([null, null])
  const { info } = await keeper.call('/purchase/info', { id: list[0]!.id })
  expect(info.products).toMatchObject([{ price: null, total: null, number: 3 }])
  expect(await keeper.call('/product', { type: 1, order_type: 5 })).toMatchObject({
    total_cb: null,
    list: [{ cost: null }, { cost: null }],
  })
  const any = { time_type: 5 }
  expect(await keeper.call('/purchase/product', any)).toMatchObject({
    all: 2,
    all_number: 6,
    all_total: null,
    list: { total: 1, list: [{ product: { name: '面霜', cost: null }, numbers: 6, totals: null }] },
  })
  expect(await keeper.call('/purchase/product/info', { id: cream.id })).toMatchObject({
    number: 6,
    price: null,
    total: null,
    data: [{ price: null }, {}],
  })
  expect(await shop.call('/purchase/product/info', { id: cream.id })).toMatchObject({ count: 2, price: '8.00', total: '48.00' })

  await shop.call('/supplier/reconciliation/post', { supplier_id: id, payment_id: cash, paid_in: '1' })
  const clerk = await shop.operator('supplierRecord')
  const entries = (await clerk.call('/supplier/reconciliation', { supplier_id: id })).list.list
  expect(entries.map(row => [row.pay_money, row.after_arrears])).toEqual([
    ['1.00', '27.00'],
    [null, '28.00'],
    [null, '24.00'],
  ])
  expect(entries.map(row => row.admin!.is_admin)).toEqual([1, 0, 0])
  // Whoever checks the accounts reads their documents, and changes none.
  const document = { id: list[0]!.id }
  expect(await clerk.reply('/purchase/tovoid', document)).toMatchObject({ code: -1, msg: '您无此权限' })
  await keeper.call('/purchase/tovoid', document)
  expect(await clerk.reply('/purchase/del', document)).toMatchObject({ code: -1, msg: '您无此权限' })

  for (const [path, sent] of [
    ['/purchase/post', bill(id, { type: 2, products })],
    ['/purchase', { type: 2, status: 0 }],
    ['/supplier/reconciliation', { supplier_id: id }],
  ] as const)
    expect(await keeper.reply(path, sent), path).toMatchObject({ code: -1, msg: '您无此权限' })
})

test('periods and dates narrow the statistics together, and voided purchases say nothing', async () => {
  const id = await supplier('统计')
  shop.setTime('2026-05-07T10:00:00')
  const buy = (time: string, extra = {}) => shop.call('/purchase/post', bill(id, { payment_id: cash, time, ...extra }))
  await buy('2026-05-07')
  await buy('2026-05-07')
  await shop.call('/purchase/tovoid', { id: (await documents()).list[0]!.id })
  // Written down a day late. A discount lowers what was paid, not the value of the goods.
  await buy('2026-05-06', { discount: '10', other_fees: '10' })
  expect((await documents(1, 0, { supplier_id: id })).list.map(({ created_at }) => created_at)).toEqual(['2026-05-07', '2026-05-06'])
  expect((await ledger(id, { end_time: '2026-05-06' })).list.list.map(({ created_at }) => created_at)).toEqual(['2026-05-06'])
  for (const [sent, all, all_total] of [
    [{ time_type: 1 }, 1, '100.00'],
    [{ time_type: 2 }, 1, '100.00'],
    [{ time_type: 3 }, 2, '200.00'],
    [{ time_type: 4, start_time: '2026-05-07', end_time: '' }, 1, '100.00'],
    [{ time_type: 5, end_time: '2026-05-06', start_time: '2026-05-01' }, 1, '100.00'],
    [{ time_type: 1, end_time: '2026-05-06' }, 0, '0.00'],
  ] as const)
    expect(await shop.call('/purchase/product', sent), JSON.stringify(sent)).toMatchObject({ all, all_total, all_number: all * 12.5 })
  // Each item at what was paid for one of it, whatever the catalogue says by now.
  await buy('2026-05-06', { products: jsonText([{ product_id: soap.id, number: '25', cost: '5' }]) })
  expect((await shop.call('/purchase/product', { time_type: 2 })).list.list).toMatchObject([
    { product: { name: '香皂', cost: '6.00' }, numbers: 37.5, totals: '225.00' },
  ])
})

test('goods without a cost take that of their first purchase, and keep it as one that was typed', async () => {
  const balm = await goodsIn(shop, '润唇膏', { cost: undefined })
  const id = await supplier('首批')
  for (const cost of [0, 6, 7]) {
    const products = jsonText([balm, soap].map(({ id }) => ({ product_id: id, number: 1, cost })))
    await shop.call('/purchase/post', bill(id, { payment_id: cash, products }))
  }
  const costs = [balm, soap].map(async ({ uuid }) => (await shop.call('/product/info', { uuid }))[0]!.cost)
  expect(await Promise.all(costs)).toEqual(['6.00', '8.00'])
})

test('half a cent is one in each line, so that these add up to their document and its statistics', async () => {
  shop.setTime('2026-06-01T10:00:00')
  const products = jsonText([soap, cream].map(({ id }) => ({ product_id: id, number: '0.5', cost: '0.25' })))
  await shop.call('/purchase/post', bill(await supplier('零头'), { payment_id: cash, time: '2026-6-1', products }))
  const { all_total, list } = await shop.call('/purchase/product', { time_type: 1 })
  expect([all_total, ...list.list.map(({ totals }) => totals)]).toEqual(['0.26', '0.13', '0.13'])
})
