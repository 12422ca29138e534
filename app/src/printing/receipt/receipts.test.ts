import { CardKind, ConsumptionRecordType, IndustryId, PaymentMethodId } from '@velmora/contract/codes'
import type { PrintSettings } from '@velmora/contract/printing/settings'
import type { ConsumptionRecord } from '@velmora/contract/sales/records'
import { beforeEach, expect, test } from 'vitest'
import { storage } from '@/platform/storage'
import { createRenderer } from '../paper/renderer'
import type { PrintKind, PrintMember } from './data'
import { getPrint } from './getPrint'
import { paymentName } from './kinds'
import { LogTemplate } from './LogTemplate'
import { record } from './testing'

beforeEach(() => {
  localStorage.clear()
  storage.set('userinfo', { nickname: '测试店', contacts_mobile: '0571-8888', address: '江南大道1号', qr_decode: 'store/1' } as never)
  storage.set('admin_name', '小林')
})

const all = { name_switch: 1, integral_switch: 1, worker_switch: 1, mobile_switch: 1, address_switch: 1, qrcode_switch: 1 } as const

/** The receipt as it stands on paper of 58 mm. */
function paper(kind: PrintKind, bill: ConsumptionRecord, member?: PrintMember, settings: Partial<PrintSettings> = {}) {
  const printed: string[] = []
  const render = createRenderer({
    columns: 32,
    start: [],
    end: [],
    line: text => (printed.push(text.trimEnd()), []),
    code: text => (printed.push(`[${text}]`), []),
  })
  render(LogTemplate(settings as PrintSettings, getPrint(bill, kind, member)).getTemplate())
  return `\n${printed.join('\n')}\n`
}

const none = '0.00'
/** A line, and the card that paid it, if one did. */
const item = (name: string, use_number: number, new_product_price: string, card?: [name: string, card_type: CardKind, left?: number]) => ({
  product_id: 1,
  product: { name, attr_name: '' },
  use_number,
  new_product_price,
  old_product_price: new_product_price,
  use_card: card ? { name: card[0], card_type: card[1], left: card[2] ?? 0 } : null,
})
const pays = (...lines: [payment_id: PaymentMethodId, money: string][]) =>
  lines.map(([payment_id, money]) => ({ payment_id, money, payment_method: paymentName(payment_id) }))
const fromCard = (name: string, use_money: string, balance: string) => ({
  yue: { use_money: none, balance: none },
  zhekou: [{ name, use_money, balance }],
})
test('a car: items by what has paid them, what was written by hand, and what each card still holds', () => {
  const order = record({
    money: '395.00',
    real_collect: '54.90',
    discount: '5.00',
    full_minus_info: { full: 100, minus: 10 },
    full_minus_discount: '10.00',
    coupon: [{ users_coupon_name: '9.9元特价券', discount: '5.10' }],
    pay_method: pays([PaymentMethodId.wechat, '54.90']),
    used_card: { yue: { use_money: '120.00', balance: '880.00' }, zhekou: [{ name: '金卡', use_money: '80.00', balance: '70.00' }] },
    car_order: { custom: '[{"name":"补漆","price":"120"}]' },
    product: [
      { ...item('洗车', 1, '60.00', ['次卡', CardKind.count, 9]), product: { name: '洗车', attr_name: 'SUV' } },
      item('打蜡', 1, '40.00', ['月卡', CardKind.duration, 99_999_999]),
      { ...item('防静电毛巾', 1, '15.00'), coupon_name: '9.9元特价券' },
      { ...item('机油', 2, '40.00', ['金卡', CardKind.discount]), old_product_price: '50.00' },
      item('滤芯', 1, '60.00'),
    ],
  })
  expect(paper(1, order, undefined, all)).toMatchInlineSnapshot(`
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
    补漆                  1   120.00
    --------------------------------
    名称                数量    金额
    机油                   2   80.00
    --------------------------------
    名称                扣次    余次
    洗车 SUV               1       9
    打蜡                   1  无限次
    --------------------------------
    名称                数量    金额
    防静电毛巾-9.9元       1   15.00
    特价券
    滤芯                   1   60.00
    --------------------------------
    原价总计:395.00元
    实付现金:54.90元
    优惠金额:-5.00元
    优惠券: 优惠券(9.9元特
    价券)抵扣:5.10
    店铺满减:满100减10
    卡项折扣:-20.00元
    扣次抵扣:-100.00元
    支付方式:微信、
    储值卡扣除:120.00元
    余额:880.00元
    金卡扣除:80.00元 余额:70.00元
    当前消费卡项:次卡、月卡
    消费时间:2027-01-31 08:30:00
    --------------------------------
    [store/1]
    "
  `)
  expect(getPrint(record(), 1).list.arrList).toEqual([])
})

test('a room: counts, a box set, coupons, a deposit, and what the guest had paid himself', () => {
  const units = [
    item('足疗', 1, '98.00', ['足疗次卡', CardKind.count, 99_999_999]),
    { ...item('套盒服务', 1, '0.00', ['养生', CardKind.boxSet, 3]), product_id: 0 },
    { ...item('茉莉花茶', 1, '38.00'), coupon_name: '茉莉花茶礼品券' },
    item('茉莉花茶', 1, '38.00'),
    item('茉莉花茶', 1, '38.00'),
  ]
  const bill = record({
    money: '212.00',
    real_collect: '53.00',
    deposit: '20.00',
    money_reward: '3.00',
    coupon: [{ users_coupon_name: '茉莉花茶礼品券', discount: '38.00' }],
    pay_method: pays([PaymentMethodId.cash, '53.00']),
    product: units,
    prepaid: [{ name: '果盘', money: '25.00' }],
  })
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
    茉莉花茶-茉莉花        1   38.00
    茶礼品券
    茉莉花茶               1   38.00
    茉莉花茶               1   38.00
    果盘-已付25.00元       1    0.00
    --------------------------------
    名称                数量    余次
    套盒卡:养生服务        1       3
    --------------------------------
    原价总计:212.00元
    实付现金:53.00元
    已付定金:-20.00元
    优惠券: 优惠券(茉莉花茶礼
    品券)抵扣:38.00
    奖励金:-3.00
    扣次抵扣:-98.00元
    支付方式:现金、
    当前消费卡项:足疗次卡、养生
    消费时间:2027-01-31 08:30:00
    --------------------------------
    [store/1]
    "
  `)
  // A bar counts what is alike.
  storage.set('industry_id', IndustryId.drinks)
  expect(getPrint(bill, 2).list.list4).toMatchObject([{ price: '38.00' }, { name: '茉莉花茶 ', num: 2, price: '76.00' }, { price: '0.00' }])
})

const { paid, storedValue, counts, repayment, exchange, cardSale, voided } = ConsumptionRecordType
const { cash, arrears } = PaymentMethodId

test('a bill that money, the balance and counts have paid adds up, and says what is left on each card', () => {
  const bill = record({
    type: paid,
    money: '460.00',
    real_collect: '80.00',
    pay_method: pays([cash, '80.00'], [arrears, '50.00']),
    used_card: { yue: { use_money: '25.00', balance: '75.00' }, zhekou: [] },
    discount: '6.00',
    level_radio_price: '3.00',
    vip_discount: '20.00',
    money_reward: '1.00',
    full_minus_info: { id: 1, full: '100.00', minus: '10.00' },
    full_minus_discount: '10.00',
    coupon: [
      { users_coupon_name: '九折', discount: '4.00' },
      { users_coupon_name: '生日', discount: '5.00' },
    ],
    product: [
      item('肩颈推拿', 2, '98.00', ['次卡', CardKind.count, 8]),
      item('月护理', 1, '60.00', ['月卡', CardKind.duration, 99_999_999]),
      item('桂花乌龙茶', 1, '25.00', ['储值卡', CardKind.value]),
      item('一种名字特别长的手工护理套餐', 2, '78.00'),
    ],
  })
  expect(paper(4, bill, undefined, all)).toMatchInlineSnapshot(`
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
    桂花乌龙茶            1    25.00
    --------------------------------
    名称                扣次    余次
    肩颈推拿               2       8
    月护理                 1  无限次
    --------------------------------
    名称                数量    金额
    一种名字特别长的       2  156.00
    手工护理套餐
    --------------------------------
    原价总计:460.00元
    实付现金:80.00元
    优惠金额:-6.00元
    优惠券: 优惠券(九折)抵扣:4.00
     优惠券(生日)抵扣:5.00
    店铺满减:满100.00减10.00
    奖励金:-1.00
    等级折扣:-3.00
    会员价:-20.00元
    扣次抵扣:-256.00元
    支付方式:现金、欠款50.00元、
    储值卡扣除:25.00元 余额:75.00元
    当前消费卡项:次卡、月卡
    消费时间:2027-01-31 08:30:00
    --------------------------------
    [store/1]
    "
  `)
})

/** Lines of a receipt that say what these fields change. */
const lines = (kind: 3 | 5 | 6 | 7, fields: object) =>
  paper(kind, record(fields))
    .split('\n')
    .filter(line => !/^$|^[=-]+$|^测试店|^名称|^消费时间/.test(line))

const left = (kind: CardKind, number: number) => ({
  type: counts,
  money: none,
  product: [item('肩颈推拿', 1, none, ['养生卡', kind, number])],
})
const unlimited = 99_999_999

test.each<[string, Parameters<typeof lines>, string[]]>([
  [
    'a card with its own prices',
    [3, { type: storedValue, money: '100.00', used_card: fromCard('八折卡', '80.00', '420.00'), product: [item('精剪设计', 1, '80.00')] }],
    ['精剪设计              1    80.00', '原价总计:100.00元', '实付现金:0.00元', '卡项折扣:-20.00元', '八折卡扣除:80.00元 余额:420.00元'],
  ],
  [
    'an amount that overdraws the balance: no cash was paid',
    [
      3,
      {
        type: storedValue,
        money: '80.00',
        real_collect: '30.00',
        use_balance: 1,
        used_card: { yue: { use_money: '80.00', balance: '-30.00' }, zhekou: [] },
      },
    ],
    ['原价总计:80.00元', '实付现金:0.00元', '支付方式:余额', '储值卡扣除:80.00元 余额:-30.00元', '消费金额: 80.00'],
  ],
  [
    'prices that were raised by hand',
    [5, { type: paid, money: '100.00', real_collect: '120.00', product: [item('精剪设计', 1, '120.00')] }],
    ['精剪设计               1  120.00', '原价总计:120.00元', '实付现金:120.00元'],
  ],
  [
    'an order of the online mall',
    [5, { type: paid, is_wx_order: 1, money: '75.00', real_collect: '85.00' }],
    ['原价总计:75.00元', '运费:10.00元', '实付现金:85.00元'],
  ],
  [
    'the calculator',
    [6, { type: paid, money: '20.00', real_collect: '20.00', pay_method: pays([cash, '20.00']) }],
    ['原价总计:20.00元', '实付现金:20.00元', '支付方式:现金'],
  ],
  [
    'a box set',
    [3, left(CardKind.boxSet, 7)],
    ['肩颈推拿               1       7', '原价总计:0.00元', '实付现金:0.00元', '当前消费卡项:养生卡'],
  ],
  [
    'a box set that is used up',
    [3, { ...left(CardKind.boxSet, unlimited), userscardclose: 1 }],
    ['肩颈推拿               1  已用尽', '原价总计:0.00元', '实付现金:0.00元', '当前消费卡项:养生卡'],
  ],
  [
    'a repayment',
    [3, { type: repayment, type_name: '会员还款', money: '50.00', real_collect: '50.00' }],
    ['会员还款', '原价总计:50.00元', '实付现金:50.00元'],
  ],
  [
    'an exchange',
    [3, { type: exchange, type_name: '积分兑换', money: none, integral: { value: 60 }, product: [item('奶茶', 2, none)] }],
    ['积分兑换', '奶茶                   2    0.00', '原价总计:0.00元', '实付现金:0.00元', '兑换积分:60'],
  ],
  [
    'a refund that was handed out in cash',
    [5, { refund: 1, type: paid, real_collect: '136.00', cash_back: '136.00' }],
    ['已退单', '原价总计:136.00元', '实付现金:136.00元', '线上付款改退现金:136.00元'],
  ],
])('%s', (_, printed, said) => expect(lines(...printed)).toEqual(said))

const sold = (type: CardKind, fields: object = {}, terms: object = {}) => ({
  type: cardSale,
  open_type: 1,
  money: '500.00',
  real_collect: '500.00',
  send_money: none,
  card: {
    number: 8,
    number_type: 1,
    duration: 90,
    duration_type: 2,
    card: { name: '年卡', type, duration: 3, duration_unit_name: '月' },
    ...terms,
  },
  ...fields,
})
const counted = (value: number, after = value) => ({ field: '护理', product_price: '80.00', value: `${value}.00`, after })
const gifts = { send: [counted(2)] }

test.each<[string, object, string[]]>([
  ['counts', sold(CardKind.count, { log: [counted(10)], ...gifts }), ['充值金额:500.00元(年卡)', '包含项目:护理x10', '赠送项目:护理x2']],
  ['a while', sold(CardKind.duration, { log: [counted(1, unlimited)] }), ['充值金额:500.00元(年卡)', '时长:3月', '包含项目:护理x无限次']],
  ['a box', sold(CardKind.boxSet, { log: [counted(8)] }), ['充值金额:500.00元(年卡)', '包含服务:8次服务']],
  ['a box without limit', sold(CardKind.boxSet, {}, { number_type: 2 }), ['充值金额:500.00元(年卡)', '包含服务:不限次数,用尽为止']],
  ['a grade', sold(CardKind.equity), ['充值金额:500.00元(年卡)', '权益时效:90天']],
  ['any counts', sold(CardKind.choice, gifts), ['充值金额:500.00元(年卡)', '赠送项目:护理x2']],
  [
    'a top-up',
    sold(CardKind.value, { open_type: 3, send_money: '50.00', log: { after: '720.00' } }),
    ['充值金额:500.00元', '赠送金额:50.00元', '充值后余额:720.00元'],
  ],
  [
    'more counts',
    sold(CardKind.count, { open_type: 2, log: [counted(5)], ...gifts }),
    ['充值金额:500.00元', '包含项目:护理x5', '赠送项目:护理x2'],
  ],
  ['a card that was thrown away', sold(CardKind.equity, { type: voided }), ['已作废', '充值金额:500.00元(年卡)', '权益时效:90天']],
])('the sale of %s says what the customer has now', (_, sale, said) => {
  expect(lines(7, sale)).toEqual([...said, '实付现金:500.00元'])
})

test('a card that the balance has paid, for less than its price', () => {
  storage.set('is_admin', 1)
  const paidByBalance = {
    use_balance: 1,
    real_collect: '450.00',
    used_card: { yue: { use_money: '450.00', balance: '50.00' }, zhekou: [] },
  }
  expect(paper(7, record(sold(CardKind.count, { ...paidByBalance, remark: '下次带朋友' })), undefined, all)).toMatchInlineSnapshot(`
    "
    测试店
    ================================
    会员名: 王芳
    会员积分: 120
    收银员: Boss
    商家电话: 0571-8888
    商家地址: 江南大道1号
    --------------------------------
    充值金额:500.00元(年卡)
    --------------------------------
    实付现金:0.00元
    优惠金额:-50.00元
    支付方式:余额
    储值卡扣除:450.00元 余额:50.00元
    消费时间:2027-01-31 08:30:00
    备注:下次带朋友
    --------------------------------
    [store/1]
    "
  `)
})
