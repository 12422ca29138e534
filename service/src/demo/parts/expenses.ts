// What the demo shop pays out: two whole months, and this one so far.
import type { Id } from '@velmora/contract/wire'
import { dateText } from '../../platform/dates'
import type { DemoCall, DemoInside } from '../calls'

const [wechat, alipay, card, cash] = [1, 2, 3, 4]

/** Item, day of the month, what it cost in each of the months, way of paying, remark. */
const monthly: [string, number, number[], Id, string][] = [
  ['房租', 1, [18000, 18000, 18000], card, '门面月租'],
  ['产品耗材', 3, [6480, 5935, 7120], wechat, '精华原液、面膜粉、护理油'],
  ['日常杂费', 4, [86.5, 92, 79.8], cash, '花茶、点心'],
  ['水电物业', 5, [2368.4, 2512.75, 2190.6], alipay, '水电费与物业管理费'],
  ['网络通讯', 6, [199, 199, 199], wechat, '宽带与座机'],
  ['广告推广', 8, [1500, 2000, 1800], alipay, '同城推广'],
  ['员工工资', 10, [46820, 48365.5, 47210], card, '上月工资与提成'],
  ['日常杂费', 11, [128, 128, 158], wechat, '前台鲜花'],
  ['毛巾洗涤', 15, [720, 685, 742.5], wechat, ''],
  ['产品耗材', 17, [3260, 2875.6, 3090], wechat, '一次性床单、洗脸巾、棉片'],
  ['设备维修', 21, [350, 180, 420], cash, '更换喷雾机滤芯'],
  ['日常杂费', 25, [142.8, 64, 110], wechat, '纸杯、垃圾袋、洗洁精'],
  ['毛巾洗涤', 28, [695, 730, 708], wechat, ''],
]

/** Item, days ago, and the same: the book opens on something. */
const lately: [string, number, number, Id, string][] = [
  ['日常杂费', 0, 58.6, wechat, '水果、纸巾'],
  ['产品耗材', 0, 236, alipay, '补货：卸妆棉、护肤小样袋'],
  ['员工餐费', 1, 168, alipay, '周会聚餐'],
]

export async function fillExpenses(call: DemoCall, inside: DemoInside) {
  const { all: staff } = await call('/staff/all')
  const handlers = staff.filter(({ job }) => job?.name === '前台')
  for (const name of new Set([...monthly, ...lately].map(([name]) => name))) await call('/expend/project/post', { name })
  const { list: items } = await call('/expend/project')

  const now = await inside(async shop => shop.now())
  const date = (months: number, day: number) => new Date(now.getFullYear(), now.getMonth() + months, day)
  const book = [
    ...[0, 1, 2].flatMap(month =>
      monthly.map(([name, day, money, pay_id, remark]) => ({ name, money: money[month], pay_id, remark, on: date(month - 2, day) })),
    ),
    ...lately.map(([name, ago, money, pay_id, remark]) => ({ name, money, pay_id, remark, on: date(0, now.getDate() - ago) })),
  ]
  for (const [index, { name, on, ...expense }] of book.filter(({ on }) => on <= now).entries()) {
    await call('/expend/post', {
      ...expense,
      time: dateText(on),
      project_id: items.find(item => item.name === name)!.id,
      staff_id: handlers[index % handlers.length]!.id,
    })
  }
}
