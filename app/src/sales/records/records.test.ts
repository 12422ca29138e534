import { PaymentMethodId } from '@velmora/contract/codes'
import type { ConsumptionRecord, RecordCard } from '@velmora/contract/sales/records'
import { jsonText } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import * as sale from './cardSale'
import * as deduction from './deduction'
import { amountOf, owedOf, paidBeside, paidOnTop, soldText, titleOf, usedItems } from './history'
import type { ShownFigure, ShownItem } from './shown'

type Card = Partial<Omit<RecordCard, 'card'>> & { card?: Partial<RecordCard['card']> }
const card = (type: number, { card: sold, ...fields }: Card = {}) =>
  ({
    card_type: type,
    surplus_number: 6,
    price: '500.00',
    number: 10,
    number_type: 1,
    duration: 90,
    duration_type: 2,
    ...fields,
    card: { name: '年卡', type, type_name: ['', '次卡', '储值卡', '时长卡', '独立储值卡', '套盒卡', '权益卡', '任选次卡'][type], ...sold },
  }) as RecordCard
const counts = (value: number, after: number) => ({ field: '护理', product_price: '80.00', value: `${value}.00`, after })
const line = (charged: string, price: string, attr_name = '', addons = '') => ({
  product_id: 1,
  product: { name: '奶茶', attr_name, price },
  addons,
  use_number: 2,
  new_product_price: charged,
  old_product_price: price,
  use_card: null,
  coupon_name: '',
})
/** Of a laundry: a count and the balance have paid one each, and the rest is cash. */
const byCards = {
  use_money: '20.00',
  used_card: { yue: { use_money: '20.00', balance: '80.00' }, zhekou: [] },
  product: [
    { ...line('20.00', '20.00'), use_card: { name: '次卡', card_type: 1, left: 4 } },
    { ...line('20.00', '20.00'), use_card: { name: '储值卡', card_type: 2, left: 0 } },
  ],
} as Partial<ConsumptionRecord>
const none = '0.00'
const record = (type: number, overrides: Partial<ConsumptionRecord> = {}) =>
  ({
    type,
    type_name: type === 5 ? '零散收银' : '扣卡结账',
    user: {
      id: 1,
      name: '王芳',
      integral: 7,
    },
    card: null,
    log: [],
    product: [],
    send: [],
    money: '200.00',
    real_collect: none,
    use_money: none,
    send_money: none,
    discount: none,
    deposit: none,
    to_balance: none,
    level_radio_price: none,
    vip_discount: none,
    money_reward: none,
    full_minus_info: null,
    full_minus_discount: none,
    coupon: [],
    pay_method: [],
    use_balance: 0,
    used_card: { yue: { use_money: none, balance: none }, zhekou: [] },
    open_type: 0,
    card_type: overrides.card?.card_type ?? 0,
    ...overrides,
  }) as ConsumptionRecord

const items = (of: ShownItem[]) =>
  of.map(({ name, charged, price, number, left }) => [name, charged, price, number, left].filter(Boolean).join(' ')).join()
const figures = (of: ShownFigure[]) =>
  of.map(({ label, note, amount, off, text }) => [label, note, off && `-${off}`, amount, text].filter(Boolean).join(' '))

// oxfmt-ignore
test.each<[string, ConsumptionRecord, string, string]>([
  ['two of five counts',   record(2, { card: card(1), log: [counts(-2, 3)] }),        '年卡（次卡）',             '护理 80.00 x2 余3次'],
  ['a while',              record(2, { card: card(3), log: [counts(-1, 99_999_999)] }), '年卡（时长卡）',           '护理 80.00 x1 无限次'],
  ['an endless box',       record(2, { card: card(5), log: [counts(-1, 99_999_999)] }), '年卡（套盒卡）',           '护理 x1 不限次数 用完为止'],
  ['any counts',           record(2, { card: card(7), log: [counts(-1, 6)] }),        '年卡（当前剩余：6次）',     '护理 80.00 x1'],
  ['the balance',          record(3, { log: { after: '9.00' }, product: [line('18.00', '20.00', '大杯', '珍珠')] }), '储值卡', '奶茶 大杯 +珍珠 18.00 20.00 x2'],
  ['a card with discount', record(3, { card: card(4), log: { after: '9.00' }, product: [line('18.00', '20.00', '大杯')] }), '年卡（独立储值卡）', '奶茶 大杯 18.00 20.00 x2'],
  ['money',                record(5, { product: [line('20.00', '20.00')] }),          '',                        '奶茶 20.00 20.00 x2'],
  ['cards and money',      record(5, byCards),                                        '次卡、储值卡',             '奶茶 20.00 x2 次卡余4次,奶茶 20.00 20.00 x2'],
  ['an amount',            record(5),                                                 '',                        ''],
  ['points',               record(7, { product: [line('0.00', '20.00')] }),           '',                        '奶茶 0.00 20.00 x2'],
])('a bill that %s paid names card and items', (_, record, name, lines) => {
  expect([deduction.cardName(record), items(deduction.itemsOf(record))]).toEqual([name, lines])
})

test('what lowered a bill and what paid it stand in order; nothing stands for nothing', () => {
  const offer = { full_minus_info: { id: 1, full: '100.00', minus: '10.00' }, full_minus_discount: '10.00', money_reward: '3.00' }
  const pay_method = [{ payment_id: PaymentMethodId.wechat, payment_method: '微信', money: '50.00' }]
  const coupon = [{ users_coupon_name: '8折券', discount: '20.00' }]
  const stored = record(3, { ...offer, coupon, pay_method, log: { after: '9.00' }, use_money: '100.00', real_collect: '50.00' })
  expect(figures(deduction.paymentOf(stored))).toEqual([
    '店铺满减: -10.00',
    '奖励金: -3.00',
    '优惠券(8折券)抵扣: -20.00',
    '扣卡金额: 100.00',
    '当前余额: 9.00',
    '另付金额: 50.00',
    '微信支付 50.00',
  ])
  const walkIn = record(5, { ...offer, coupon, pay_method, discount: '1.00', user: { id: 0 } as ConsumptionRecord['user'] })
  expect(figures(deduction.paymentOf(walkIn))).toEqual(['店铺满减: 满100.00减10.00 -10.00', '自定义优惠: -1.00', '微信支付: 50.00'])
  expect(figures(deduction.paymentOf(record(5, { pay_method, use_money: '90.00' })))).toEqual(['扣卡金额: 90.00', '微信支付: 50.00'])
  expect(figures(deduction.paymentOf(record(5, { use_balance: 1, real_collect: '90.00' })))).toEqual(['余额支付: 90.00'])
  const delivered = record(5, { is_wx_order: 1, pay_method, money: '38.00', real_collect: '50.00' })
  expect(figures(deduction.paymentOf(delivered))).toEqual(['运费: 12.00', '微信支付: 50.00'])
  expect(deduction.paymentOf(record(2, { card: card(3) }))).toEqual([])
  expect(figures(deduction.paymentOf(record(7, { integral: { value: 60 } })))).toEqual(['兑换积分: 60'])
})

const sold = (type: number, overrides: Partial<ConsumptionRecord> = {}, of: Card = {}) =>
  record(1, { open_type: 1, card: card(type, of), ...overrides })

// oxfmt-ignore
test.each<[string, ConsumptionRecord, string, string, string[]]>([
  ['counts',         sold(1, { log: [counts(10, 10)] }),                     '年卡（次卡）',      '护理 80.00 x10', []],
  ['a while',        sold(3, { log: [counts(0, 99_999_999)] }, { card: { duration: 3, duration_unit_name: '月' } }), '年卡（时长卡）', '护理 80.00 无限次', ['时长 3月']],
  ['any counts',     sold(7, { log: [counts(10, 10)] }),                     '年卡 共计：10次',   '护理 80.00',    []],
  ['a box',          sold(5, { log: [counts(10, 10)] }),                     '年卡（套盒卡）',    '护理',          ['服务次数 x10']],
  ['its own value',  sold(4, { real_give: '600.00' }, { card: { discount: 90, zk_num: 2 } }), '年卡（独立储值卡）', '', ['可用金额 600.00', '卡项折扣 9折', '独立折扣 x2项']],
  ['a grade',        sold(6, {}, { use_money: '50.00', card: { level: { name: '金卡' }, duration_type: 1 } }), '年卡（权益卡）', '', ['权益等级 金卡', '权益时效 永久', '包含余额 50.00']],
  ['a top-up',       sold(2, { open_type: 3, use_money: '120.00' }),         '快速充值',          '',              ['可用金额 120.00']],
])('the sale of %s says what the card holds', (_, record, name, lines, terms) => {
  expect([sale.soldName(record), items(sale.contentsOf(record)), figures(sale.termsOf(record))]).toEqual([name, lines, terms])
})

test('a top-up shows what came on top, and how it was paid', () => {
  const pay_method = ['微信', '现金'].map(payment_method => ({ payment_id: PaymentMethodId.wechat, payment_method, money: '50.00' }))
  const topUp = sold(2, { open_type: 3, money: '100.00', use_money: '120.00', real_collect: '100.00', pay_method })
  expect(figures(sale.paymentOf(topUp)).join()).toBe(
    '充值金额: 100.00,赠送金额: 20.00,实收金额: 100.00,支付方式: 微信、现金、,微信支付: 50.00,现金支付: 50.00',
  )
  const counted = sold(1, { open_type: 2, money: '100.00', use_balance: 1 })
  expect(figures(sale.paymentOf(counted))).toEqual(['充次金额: 100.00', '实收金额: 0.00', '支付方式: 余额支付'])
})

const used = (record: ConsumptionRecord, tab: number) => {
  const { items, between, rest } = usedItems(record, tab)
  return items.map(item => item.join(' ')).join(between) + rest
}
const any = record(2, { card: card(7), log: [counts(-1, 6)], product: [line('80.00', '80.00', '大杯')] })

// oxfmt-ignore
test.each<[string, ConsumptionRecord, tab: number, title: string, amount: string | undefined, detail: string]>([
  ['counts',               record(2, { card: card(1), log: [counts(-2, 3), counts(-1, 0)] }), 0, '扣卡结账', undefined, '护理 x2/余3次、护理 x1/余0次'],
  ['counts and a while',   record(10, { card: card(1), log: [counts(-1, 3), counts(-1, 99_999_999)] }), 0, '扣卡结账', undefined, '护理 x1/余3次、护理 x1'],
  ['any counts',           any,                                                       0, '扣卡结账', '0.00',    '护理 x1 共计剩余：6次'],
  ['the same by itself',   any,                                                       2, '年卡',     '0.00',    '奶茶 大杯 x2'],
  ['a box used up',        record(2, { card: card(5) }),                              2, '年卡',     undefined, '已用尽'],
  ['stored value',         record(3, { card_type: 2, use_money: '40.00', product: [line('20.00', '20.00')] }), 2, '储值卡', '40.00', '奶茶 x2'],
  ['money',                record(5, { real_collect: '40.00', product: [line('20.00', '20.00', '大杯')] }), 0, '零散收银', '40.00', '奶茶 大杯 x2'],
  ['money, for a car',     record(5, { car_order: { mileage: '', field: [], custom: jsonText([{ name: '补漆', price: '40' }]) } }), 0, '零散收银', '0.00', '补漆 x1'],
  ['cards and money',      record(5, { ...byCards, real_collect: '40.00' }),          2, '次卡、储值卡', '20.00', '奶茶 x2/余4次、奶茶 x2'],
  ['an amount',            record(5, { real_collect: '40.00' }),                      3, '零散收银', '40.00',   '未记录消费项'],
])('a history shows a bill paid by %s', (_, record, tab, title, amount, detail) => {
  expect([titleOf(record, tab), amountOf(record, tab), used(record, tab)]).toEqual([title, amount, detail])
})

test('a history shows what cards have paid of a bill, once, and what was left to be paid', () => {
  expect([0, 2, 3].map(tab => paidBeside(record(5, byCards), tab))).toEqual(['20.00', undefined, '20.00'])
  const pay_method = [{ payment_id: PaymentMethodId.arrears, payment_method: '欠款', money: '16.00' }]
  expect([owedOf(record(5, { pay_method })), owedOf(record(5))]).toEqual(['16.00', undefined])
  const short = record(3, { card_type: 2, use_money: '20.00', real_collect: '80.00' })
  expect([short, record(3, { card_type: 2, use_money: '20.00' }), record(5, byCards)].map(paidOnTop)).toEqual([
    '80.00',
    undefined,
    undefined,
  ])
})

test('a history shows sales, and no amount of one that was voided', () => {
  const topUp = sold(2, { open_type: 3, money: '100.00', real_give: '120.00', real_collect: '100.00' })
  expect([titleOf(topUp, 1), amountOf(topUp), soldText(topUp)]).toEqual(['储值卡', '100.00', ['快速充值 100.00元', '实到金额： 120.00元']])
  expect([amountOf({ ...topUp, type: 9 }), soldText(sold(1, { open_type: 2 })), soldText(sold(5))]).toEqual([
    undefined,
    ['快速充次 200.00元'],
    ['详情：年卡'],
  ])
})
