// What the demo shop took during the last weeks, settled as at the counter.
import type { PaymentLine, StaffArrRow } from '@velmora/contract/checkout'
import type { ProductRecord } from '@velmora/contract/items'
import type { MemberRecord } from '@velmora/contract/members'
import type { DiscountQuote } from '@velmora/contract/sales'
import type { StaffRow } from '@velmora/contract/staff'
import { jsonText, type Money, type PagedList } from '@velmora/contract/wire'
import { timeText } from '../platform/dates'
import type { DemoCall } from '.'
import { dice } from './dice'

/** WeChat, Alipay, cash, a card terminal: as often as customers use them. */
const methods = [1, 1, 1, 1, 2, 2, 4, 3] as const
const weeks = 6
const hour = 3_600_000

export async function fillSales(call: DemoCall) {
  const { chance, one, upTo } = dice(57)
  const list = async <Row>(path: string, query: object = {}) => (await call<PagedList<Row>>(path, { page: 1, limit: 100, ...query })).list
  const items = (await list<ProductRecord>('/product', { mergeAttrs: 1 })).filter(({ type, attr_name, price }) => !attr_name && (type === 2 || Number(price) < 200))
  const members = await list<MemberRecord>('/users', { limit: 60 })
  const { all: staff } = await call<{ all: StaffRow[] }>('/staff/all')

  const paid = (money: Money) => jsonText<PaymentLine[]>([{ id: one(methods), money }])

  async function sell(created_at: string) {
    const lines = Array.from({ length: chance(0.3) ? 2 : 1 }, () => one(items)).filter((item, at, all) => all.indexOf(item) === at)
    const products = lines.map(({ id, price }) => ({ id, price, number: 1, addons: [], typed: 0 as const }))
    const staff_arr = jsonText<StaffArrRow[]>(lines.map(({ id }) => ({ product_id: id, staff_id: one(staff).id, is_zd: chance(0.4) ? 1 : 0, self: 0 })))
    const bill = { created_at, staff_arr, products: jsonText(products) }
    if (chance(0.35)) {
      const due = lines.reduce((sum, { price }) => sum + Number(price), 0).toFixed(2)
      return call('/users/record/consume/fast', { ...bill, due, payment_method: paid(due) })
    }
    const users_id = one(members).id
    const asked = jsonText(products.map(line => ({ ...line, staff: [] })))
    const { data } = await call<{ data: DiscountQuote }>('/users/record/consume/all/discount', { users_id, products: asked, calculate: 1, money_reward_switch: 0, full_minus_id: 'xxxx' })
    return call('/users/record/consume/all', { ...bill, users_id, due: data.total_real, payment_method: paid(data.total_real) })
  }

  async function topUp(open_time: string) {
    const money = `${one([500, 1000, 1000, 2000])}.00`
    const staff_arr = jsonText<StaffArrRow[]>([{ staff_id: one(staff).id, is_zd: 0, self: 0 }])
    await call('/users/card/post1', { type: 3, users_id: one(members).id, money, send_money: Number(money) / 10, real_collect: money, open_time, staff_arr, payment_method: paid(money) })
  }

  const now = new Date()
  for (let days = weeks * 7; days >= 0; days--) {
    const opening = new Date(now.getFullYear(), now.getMonth(), now.getDate() - days, 10).getTime()
    // Today's bills lie behind us, at whatever hour somebody looks.
    const closing = days ? opening + 10 * hour : now.getTime() - hour / 12
    const from = Math.min(opening, closing - hour)
    const bills = days ? 2 + upTo(3) : 7
    for (let bill = 1; bill <= bills; bill++) {
      const time = timeText(new Date(from + ((closing - from) * bill) / (bills + 1)))
      await (chance(0.12) || (!days && bill === 3) ? topUp(time) : sell(time))
    }
  }
}
