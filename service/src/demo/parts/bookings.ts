// Who comes to the demo shop by appointment: the past days, and the next ones.
import { BookingStatus } from '@velmora/contract/bookings/bookings'
import { getTime, minutesOf, slotStart } from '@velmora/contract/bookings/slots'
import { day, minute } from '@velmora/contract/time'
import { jsonText } from '@velmora/contract/wire'
import { asc, isNotNull } from 'drizzle-orm'
import { book, endBookings, setStatus } from '../../bookings/bookings'
import { users } from '../../members/schema'
import { dateText } from '../../platform/dates'
import { atTime, daysAgo } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'
import { dice } from '../dice'

const hours = { work_start: '10:00', work_end: '20:30', interval: '30' }
/** What each job is booked for, by the categories of the services. */
const skills: Record<string, string[]> = { 发型师: ['美发造型'], 美容师: ['面部护理', '身体养护', '美甲美睫'] }
const remarks = ['第一次来，皮肤偏敏感', '希望靠窗的位置', '可能晚到十分钟', '朋友介绍']

export async function fillBookings(call: DemoCall, inside: DemoInside) {
  const rules = { latest_hours: '30', ahead_day: '60', multi_product: '1', consumer_subscribe: '1', pay_type: '1', time_slot_type: '1' }
  await call('/setting/post', { key: 'subscribe', ...hours, ...rules, max_num: '1', time_slot: jsonText(getTime(hours)) })

  const { list: all } = await call('/product', { type: 2, limit: 1000 })
  const offered = all.filter(({ class: category, duration, price }) => category && duration >= 30 && Number(price) > 60)
  await call('/product/subscribe', { ids: jsonText(offered.map(({ id }) => id)) })
  const dear = offered.filter(({ price }) => Number(price) >= 300)
  await call('/subscribe/setDeposit', { products: jsonText(dear.map(({ id }) => ({ product_id: id, deposit: '50.00' }))) })

  const { all: everybody } = await call('/staff/all')
  const people = everybody.flatMap(({ id, job }) => {
    const does = offered.filter(({ class: category }) => skills[job?.name ?? '']?.includes(category!.name))
    return does.length ? [{ id, does }] : []
  })
  for (const { id, does } of people)
    await call('/staff/subscribeProduct', { staff_id: id, subscribe_all_product: 0, subscribe_product: does.map(({ id }) => id).join() })
  for (const { id } of everybody) if (!people.some(one => one.id === id)) await call('/staff/subscribe/del', { id })

  const { chance, upTo, oneOf } = dice(24)
  await inside(async shop => {
    const now = shop.now()
    const members = await shop.tx.select().from(users).where(isNotNull(users.dissipate_date)).orderBy(asc(users.id))
    for (let ahead = -5; ahead <= 7; ahead++) {
      for (const { id: staff_id, does } of people) {
        // Fewer have booked for a later day.
        for (let next = upTo(4); next < 18 && chance(ahead > 0 ? 0.75 - ahead / 12 : 0.8); next += upTo(4)) {
          const [service, member] = [oneOf(does), oneOf(members)]
          const start = slotStart(getTime(hours)[next]!)
          const time = daysAgo(now, -ahead, minutesOf(start))
          const { id: users_id, name: people, mobile } = member
          const made = new Date(Math.min(time.getTime() - day / 4, now.getTime()) - upTo(1500) * minute)
          const remark = chance(0.15) ? oneOf(remarks) : ''
          const id = await book(atTime(shop, made), {
            users_id,
            people,
            mobile,
            remark,
            staffs: [staff_id],
            arrival_time: `${dateText(time)} ${start}`,
            products: [{ product_id: service.id, number: 1 }],
          })
          if (time < now && chance(0.92))
            await setStatus(atTime(shop, new Date(time.getTime() - upTo(9) * minute)), { id, status: BookingStatus.arrived })
          else if (chance(0.08)) await setStatus(atTime(shop, made), { id, status: BookingStatus.cancelled })
          next += Math.ceil(service.duration / 30)
        }
      }
    }
    await endBookings(shop.tx, now)
  })
}
