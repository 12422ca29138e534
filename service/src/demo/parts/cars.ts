// Cars in the care of the demo shop. They show once its trade has been changed to car care.
import type { CarCheckoutQuote } from '@velmora/contract/cars/checkout'
import { hour } from '@velmora/contract/time'
import { jsonText, type Id } from '@velmora/contract/wire'
import { timeText } from '../../platform/dates'
import type { DemoCall, DemoInside } from '../calls'

/** Days, kilometres, and whether to remind. */
const plans = [
  [180, 10_000, 1],
  [90, 5000, 1],
  [365, 20_000, 0],
]

interface Car {
  plates: string[]
  model: string
  mileage: string
  /** Hours since it came. */
  since: number
  remark: string
  works: [string, string][]
  /** What its owner has while he waits, or takes along. */
  items?: string[]
  found?: string
  end?: 'finished' | 'paid'
}

const cars: Car[] = [
  {
    plates: ['浙A6K28D'],
    model: '大众途观L',
    mileage: '15200',
    since: 7,
    end: 'paid',
    remark: '',
    works: [['全车打蜡', '260']],
    items: ['香薰礼盒'],
  },
  {
    plates: ['浙AD83517'],
    model: '比亚迪汉EV',
    mileage: '28640',
    since: 6,
    end: 'paid',
    remark: '空调有异味',
    works: [['空调滤芯更换', '128'], ['空调管路清洗', '180']], // oxfmt-ignore
  },
  {
    plates: ['浙A2R905', '浙A77Q16'],
    model: '奥迪A4L',
    mileage: '61350',
    since: 5,
    end: 'finished',
    remark: '高速上方向盘轻微抖动',
    works: [
      ['四轮定位', '200'],
      ['动平衡（四轮）', '160'],
    ],
    items: ['陈皮普洱'], // oxfmt-ignore
  },
  {
    plates: ['浙A1T66S'],
    model: '本田CR-V',
    mileage: '43900',
    since: 3,
    remark: '刹车时有异响',
    works: [['前刹车片更换', '480']],
    found: '右后轮胎侧面鼓包，建议尽快更换',
  },
  {
    plates: ['沪C90K52'],
    model: '丰田凯美瑞',
    mileage: '20480',
    since: 1,
    remark: '做小保养，下午五点来取',
    works: [['更换机油机滤', '398']],
    items: ['玫瑰红枣茶'],
  },
]

export async function fillCars(call: DemoCall, inside: DemoInside) {
  for (const [time, mileage, notify] of plans) await call('/car/upkeep_tpl/form', { time, mileage, notify })
  const { list: members } = await call('/users', { consume_ten: 1 })
  const { list: goods } = await call('/product', { type: 1, limit: 1000 })
  const { all: everybody } = await call('/staff/all')
  const now = await inside(async shop => shop.now())

  for (const [place, { plates, model, since, works, items = [], found, end, ...car }] of cars.entries()) {
    const user_id = members[place]!.id
    await call('/users/post', { id: user_id, cars: jsonText(plates.map(license => ({ license, model }))) })
    const { id } = await call('/car/create', {
      ...car,
      user_id,
      car_number: plates[0],
      received_at: timeText(new Date(now.getTime() - since * hour)),
      staffs: jsonText([{ id: everybody[place]!.id }]),
      custom: jsonText(works.map(([name, price]) => ({ name, price }))),
      products: jsonText(items.map(name => ({ id: goods.find(item => item.name === name)!.id }))),
    })
    if (found) await call('/car/issue/create', { order_id: id, issue: found })
    if (end) await call('/car/complete', { id })
    if (end === 'paid') await pay(call, id)
  }
}

async function pay(call: DemoCall, id: Id) {
  const none = 'xxxx'
  const choices = { id, money_reward_switch: 0, coupon_discount_id: none, coupon_full_minus_id: none, full_minus_id: none }
  const { products, money, real_collect } = await call('/car/commission', { ...choices, use_card: 0 })
  const staffOf = ({ staffs }: Pick<CarCheckoutQuote['money'], 'staffs'>) => staffs.map(({ staff_id, money }) => ({ staff_id, money }))
  await call('/car/payment', {
    ...choices,
    products: jsonText(products.map(unit => ({ ...unit, staff_arr: staffOf(unit) }))),
    money: jsonText({ staffs: staffOf(money) }),
    payment_method: jsonText([{ id: 1, money: real_collect }]),
  })
}
