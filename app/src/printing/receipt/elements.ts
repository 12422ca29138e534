// The lines of receipts. Each "{}" takes one value.

const centre = 1

export const ReceiptTemplateElements = {
  logTitle: { tpl: 'row', align: centre, size: 2, text: '{}' },
  hr: { tpl: 'hrs' },
  line: { tpl: 'hr' },
  qr: { tpl: 'qrcode', size: 5, errorLevel: 1 },
  center: {
    'cen-01': '会员名: {}',
    'cen-02': '会员卡号: {}',
    'cen-03': '会员积分: {}',
    'cen-04': '收银员: {}',
    'cen-05': '商家电话: {}',
    'cen-06': '商家地址: {}',
  },
  coupon: {
    'cou-00': '消费金额: {}',
    'cou-01': '综合优惠: {}',
    'cou-02': '{}扣除:{}元 余额:{}元',
    'cou-03': '当前消费卡项:{}',
    'cou-04': '支付方式:{}',
    'cou-05': '日期:{}',
    'cou-06': '优惠金额:-{}元',
    'cou-07': '实付现金:{}元',
    'cou-08': '原价总计:{}元',
    'cou-09': '优惠券:{}',
    'cou-10': '店铺满减:{}',
    'cou-11': '奖励金:-{}',
    'cou-12': '等级折扣:-{}',
    'cou-13': '{}',
    'cou-14': '{}',
    'cou-15': '充值金额:{}',
    'cou-16': '赠送金额:{}元',
    'cou-17': '{}',
    'cou-18': '备注:{}',
    'cou-19': '会员价:-{}元',
    'cou-20': '卡项折扣:-{}元',
    'cou-21': '扣次抵扣:-{}元',
    'cou-22': '运费:{}元',
    'cou-23': '线上付款改退现金:{}元',
    'cou-24': '兑换积分:{}',
    'cou-25': '已付定金:-{}元',
  },
  /** Of card sales. */
  middle: {
    'cou-01': '充值金额:{}',
    'cou-02': '赠送金额:{}元',
    'cou-03': '{}',
    'cou-04': '{}',
    'cou-05': '{}',
    'cou-06': '充值后余额:{}元',
  },
  tableHead1: head('数量', 20, '价格', 30),
  tableHead2: head('数量', 25, '金额', 25),
  tableHead3: head('扣次', 25, '余次', 25),
  tableHead4: head('数量', 25, '金额', 25),
  tableHead5: head('数量', 25, '余次', 25),
} as const

function head(second: string, secondWidth: number, third: string, thirdWidth: number) {
  return [
    { name: '名称', width: 50 },
    { name: second, width: secondWidth },
    { name: third, width: thirdWidth },
  ]
}
