import type { PrintSettings } from '@velmora/contract/printing/settings'
import type { ConsumptionRecord } from '@velmora/contract/sales/records'
import { beforeEach, expect, test } from 'vitest'
import { storage } from '@/platform/storage'
import { createRenderer } from '../paper/renderer'
import type { PrintKind, PrintMember, ReceiptData } from './data'
import { getPrint } from './getPrint'
import { LogTemplate } from './LogTemplate'

beforeEach(() => {
  localStorage.clear()
  storage.set('userinfo', { nickname: '测试店', contacts_mobile: '0571-8888', address: '江南大道1号', qr_decode: 'store/1' } as never)
  storage.set('admin_name', '小林')
})

const all = { name_switch: 1, integral_switch: 1, worker_switch: 1, mobile_switch: 1, address_switch: 1, qrcode_switch: 1 } as const

/** The receipt as it stands on paper of 58 mm. */
function paper<Kind extends PrintKind>(kind: Kind, data: ReceiptData[Kind], member?: PrintMember, settings: Partial<PrintSettings> = {}) {
  const printed: string[] = []
  const render = createRenderer({
    columns: 32,
    start: [],
    end: [],
    line: text => (printed.push(text.trimEnd()), []),
    code: text => (printed.push(`[${text}]`), []),
  })
  render(LogTemplate(settings as PrintSettings, getPrint(data, kind, member)).getTemplate())
  return `\n${printed.join('\n')}\n`
}

const time = '2027-01-31 08:30:00'
const item = (name: string, use_number: number, new_product_price: string, attr_name = '') => ({
  product: { name, attr_name, price: new_product_price },
  use_number,
  new_product_price,
})
const record = (fields: object) =>
  ({
    user: { name: '王芳', integral: 120 },
    money: '136.00',
    total: '136.00',
    real_collect: '100.00',
    discount: '0.00',
    money_reward: '0.00',
    level_radio_price: '0.00',
    use_balance: 0,
    pay_method: [],
    coupon: [],
    product: [],
    card: null,
    full_minus_info: null,
    created_at: time,
    ...fields,
  }) as unknown as ConsumptionRecord

test('a car-care order: card, custom items, coupons, and what each card still holds', () => {
  const order: ReceiptData[1] = {
    user: { name: '王芳', integral: 5, money: '880.00' },
    money_use_card_type: 2,
    use_card_money: '120.00',
    zk_card_res: [
      { name: '金卡', use_money: '30.00', balance: '70.00' },
      { name: '银卡', use_money: '10.00', balance: '0.00' },
    ],
    coupon_full_minus: { coupon: { name: '新客券' } },
    full_minius_info: { full: 100, minus: 10 },
    pay_method: { payment_method: '微信' },
    products: [
      { product: { name: '洗车', attr_name: 'SUV' }, use_card_type: 1, number: 1, card_surplus_number: 9 },
      { product: { name: '打蜡' }, use_card_type: 3, number: 1, card_surplus_number: 99999999 },
      { product: { name: '内饰清洁' }, use_card_type: 7, number: 1, card_surplus_number: 4 },
      {
        product: { name: '香片' },
        use_card_type: 0,
        use_coupon_type: 4,
        coupon: { store_coupon: { name: '特价', bargain_price: '9.90' } },
        number: 1,
        price: '9.90',
      },
      { product: { name: '机油' }, use_card_type: 4, number: 2, pay_price: '40.00', price: '50.00' },
    ],
    custom: '[{"name":"补漆","price":"120"}]',
    total: '200.00',
    real_collect: '40.00',
    discount: '5.00',
    money_reward: 0,
    created_at: time,
  }
  expect(paper(1, order, undefined, all)).toMatchInlineSnapshot(`
    "
    测试店
    ================================
    会员名: 王芳
    会员积分: 5
    收银员: 小林
    商家电话: 0571-8888
    商家地址: 江南大道1号
    --------------------------------
    名称               数量     价格
    补漆                  1      120
    --------------------------------
    名称                数量    金额
    机油                   2   40.00
    --------------------------------
    名称                扣次    余次
    洗车 SUV               1       9
    打蜡                   1  无限次
    内饰清洁               1       4
    --------------------------------
    名称                数量    金额
    香片-特价9.90          1    9.90
    --------------------------------
    原价总计:200.00元
    实付现金:40.00元
    优惠金额:-5.00元
    优惠券:新客券
    店铺满减:满100减10
    支付方式:微信
    金卡:扣除:30.00元、 剩余70.00元
    银卡:扣除:10.00元、 剩余0.00元
    储值卡扣除:120.00元
    余额:880.00元
    消费时间:2027-01-31 08:30:00
    --------------------------------
    [store/1]
    "
  `)
  expect(getPrint({ ...order, custom: '', products: [] }, 1).list.arrList).toEqual([])
})

test('a room bill: each card entry pays one line, and the bill stays as it was', () => {
  const card = { card_id: 7, card_type: 1, card: { card: { name: '足疗次卡' } }, card_surplus_number: 99999999, product_id: 3 }
  const line = { product: { name: '足疗' }, product_id: 3, use_card: { id: 7, card_type: 1 }, number: 1, price: '98.00' }
  const bill: ReceiptData[2] = {
    used_card: { yue: { use_money: '50.00', balance: '150.00' }, zhekou: [{ name: '金卡', use_money: '12.349', balance: '1.00' }] },
    full_minus_use_id: 'xxxx',
    full_minus_info: { full: 100, minus: 10 },
    payment_method: [{ name: '现金' }, { name: '微信' }],
    coupon_full_minus_use_id: 4,
    coupon_full_minus_canuse: [{ id: 4, store_coupon_name: '满减券' }],
    taohe: [{ use_card_id: 9 }],
    use_card: [card, { ...card, card_id: 9, card_type: 5, card: { card: { name: '养生' } }, card_surplus_number: 3 }],
    products: [
      line,
      line,
      { ...line, use_card: null, product: { name: '茉莉花茶', attr_name: '壶' }, price: '38.00' },
      { ...line, use_coupon_type: 2, use_coupon_name: '(赠品券)', price: '0.00' },
    ],
    total: '196.00',
    real_collect: '38.00',
    created_at: time,
  }
  expect(paper(2, bill, { name: '王芳', integral: 8 }, all)).toMatchInlineSnapshot(`
    "
    测试店
    ================================
    会员名: 王芳
    会员积分: 8
    收银员: 小林
    商家电话: 0571-8888
    商家地址: 江南大道1号
    --------------------------------
    名称               扣次     余次
    足疗                  1 用尽为止
    --------------------------------
    名称                数量    金额
    茉莉花茶 壶            1   38.00
    足疗(赠品券)           1    0.00
    --------------------------------
    名称                数量    余次
    套盒卡:养生服务        1       3
    --------------------------------
    原价总计:196.00元
    实付现金:38.00元
    优惠券:满减券
    支付方式:现金
    储值卡:扣除:50.00元、
    余额:150.00元
    金卡:扣除:12.34元、 剩余1.00元
    消费时间:2027-01-31 08:30:00
    --------------------------------
    [store/1]
    "
  `)
  expect(bill.use_card).toHaveLength(2)
})

const counts = [{ field: '肩颈推拿', product_price: '98.00', value: '-1.00', after: 4 }]
const held = (card_type: number, fields = {}) => ({ card_type, number_type: 1, card: { name: '养生卡' }, ...fields })

test('a deduction: stored value with its items or its amount, counts by kind of card', () => {
  const value = { type: 3, use_money: '136.00', log: { after: '864.00' }, use_balance: 1 }
  expect(paper(3, record({ ...value, product: [item('精剪设计', 2, '68.00')] }), undefined, all)).toMatchInlineSnapshot(`
    "
    测试店
    ================================
    会员名: 王芳
    会员积分: 120
    收银员: 小林
    商家电话: 0571-8888
    商家地址: 江南大道1号
    --------------------------------
    名称               数量     价格
    精剪设计              2    68.00
    --------------------------------
    原价总计:136.00元
    实付现金:100.00元
    支付方式:余额
    储值卡扣除:136.00元
    余额:864.00元
    消费时间:2027-01-31 08:30:00
    --------------------------------
    [store/1]
    "
  `)
  expect(paper(3, record({ ...value, card: held(4) }))).toMatchInlineSnapshot(`
    "
    测试店
    ================================
    原价总计:136.00元
    实付现金:100.00元
    支付方式:余额
    消费金额: 136.00
    养生卡扣除:136.00元
    余额:864.00元
    消费时间:2027-01-31 08:30:00
    "
  `)
  expect(paper(3, record({ type: 2, card: held(1), log: counts }))).toMatchInlineSnapshot(`
    "
    测试店
    ================================
    名称                扣次    余次
    肩颈推拿               1       4
    --------------------------------
    原价总计:136.00元
    实付现金:100.00元
    当前消费卡项:次卡
    消费时间:2027-01-31 08:30:00
    "
  `)
})

test.each([
  // what is left          card, record                                       as printed
  ['of a period card', held(3), {}, { ...counts[0], after: 99999999 }, '无限次'],
  ['of a period card that paid beside a count card', held(1), {}, { ...counts[0], after: 99999999 }, '无限次'],
  ['of a box set', held(5), {}, counts[0], '4'],
  ['of a box set without limit', held(5, { number_type: 2 }), {}, counts[0], '用尽为止'],
  ['of a box set that was closed', held(5), { userscardclose: 1 }, counts[0], '已用尽'],
  ['of counts for any item', held(7), {}, counts[0], '4'],
])('what is left %s', (_, card, fields, log, left) => {
  expect(paper(3, record({ type: 2, card, log: [log], ...fields }))).toMatch(new RegExp(`肩颈推拿 +1 +${left}\n`))
})

test('a paid bill: with its member, without one, and quick cash', () => {
  const bill = {
    type: 5,
    pay_method: [
      { payment_id: 4, payment_method: '现金', money: '65.00' },
      { payment_id: 5, payment_method: '欠款', money: '65.00' },
    ],
    discount: '6.00',
    level_radio_price: '3.00',
    money_reward: '1.00',
    full_minus_info: { id: 1, full: '100.00', minus: '10.00' },
    coupon: [
      { users_coupon_name: '九折', discount: '4.00' },
      { users_coupon_name: '生日', discount: '5.00' },
    ],
    product: [item('桂花乌龙茶', 2, '25.00', '大杯'), item('一种名字特别长的手工护理套餐', 12, '12345678.90')],
  }
  expect(paper(4, record(bill), undefined, all)).toMatchInlineSnapshot(`
    "
    测试店
    ================================
    会员名: 王芳
    会员积分: 120
    收银员: 小林
    商家电话: 0571-8888
    商家地址: 江南大道1号
    --------------------------------
    名称           数量         金额
    桂花乌龙茶        2        50.00
    大杯
    一种名字特       12 148148146.80
    别长的手工
    护理套餐
    --------------------------------
    原价总计:136.00元
    实付现金:100.00元
    优惠金额:-6.00元
    优惠券: 优惠券(九折)抵扣:4.00
     优惠券(生日)抵扣:5.00
    店铺满减:满100.00减10.00
    奖励金:-1.00
    等级折扣:-3.00
    支付方式:现金、欠款、
    消费时间:2027-01-31 08:30:00
    --------------------------------
    [store/1]
    "
  `)
  expect(paper(5, record({ ...bill, coupon: [], product: [] }), undefined, { ...all, title: '我的店', endnote: '欢迎再来' }))
    .toMatchInlineSnapshot(`
    "
    我的店
    ================================
    收银员: 小林
    商家电话: 0571-8888
    商家地址: 江南大道1号
    --------------------------------
    原价总计:136.00元
    实付现金:100.00元
    优惠金额:-6.00元
    店铺满减:满100.00减10.00
    奖励金:-1.00
    支付方式:现金、欠款、
    消费时间:2027-01-31 08:30:00
    --------------------------------
    欢迎再来
    [store/1]
    "
  `)
  expect(paper(6, record(bill))).toContain('支付方式:现金\n')
  const car_order = { custom: '[{"name":"补漆","price":"120.00"}]' }
  expect(paper(4, record({ ...bill, product: [], car_order }))).toMatch(/补漆 +1 +120\.00\n/)
})

test('a card sale: what was credited, not what was bought', () => {
  storage.set('is_admin', 1)
  const sale: ReceiptData[7] = {
    user: { name: '王芳', integral: 120 },
    money: '1000元(金卡)',
    send_money: '100.00',
    duration: '时长:12月',
    additional: '赠送项目:肩颈推拿x1',
    real_collect: '1000.00',
    payment_method: [{ id: 1 }, { payment_id: 4, payment_method: '现金' }],
    remark: '下次带朋友',
    created_at: time,
  }
  expect(paper(7, sale, undefined, all)).toMatchInlineSnapshot(`
    "
    测试店
    ================================
    会员名: 王芳
    会员积分: 120
    收银员: Boss
    商家电话: 0571-8888
    商家地址: 江南大道1号
    --------------------------------
    充值金额:1000元(金卡)
    赠送金额:100.00元
    时长:12月
    赠送项目:肩颈推拿x1
    --------------------------------
    实付现金:1000.00元
    支付方式:微信、现金、
    消费时间:2027-01-31 08:30:00
    备注:下次带朋友
    --------------------------------
    [store/1]
    "
  `)
})
