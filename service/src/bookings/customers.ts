// Customers book for themselves, outside this app.
import { BookingStatus } from '@velmora/contract/bookings/bookings'
import { and, eq, inArray, isNull } from 'drizzle-orm'
import { z } from 'zod'
import { payeeOf } from '../finance/online-ledger'
import { onSale } from '../items/catalogue'
import { product } from '../items/schema'
import { findByMobile } from '../members/profile/save'
import { users_card } from '../members/schema'
import { idsOf } from '../platform/database/rows'
import { given, mobile, moment, text } from '../platform/input'
import { act } from '../platform/outside/acts'
import { refuse, type Shop } from '../platform/shop'
import { staff } from '../staff/schema'
import { book } from './bookings'
import { payDeposit, pushBooking } from './deposits'
import { bookableServices } from './offers'
import { bookings, unpaid } from './schema'
import { bookingSettings } from './settings'

const { waiting } = BookingStatus
/** Nobody takes all of a shop's time with one phone. */
const mostOpen = 10

export const selfBooking = act({
  who: '顾客',
  what: '自助预约',
  fields: {
    people: '姓名',
    mobile: '手机号',
    service: '项目名称',
    staff: '员工姓名',
    time: '到店时间，如 2027-01-31 9:00',
    remark: '备注',
  },
  input: z.object({
    people: text(50, 1, '请输入到店人'),
    mobile,
    service: text(100, 1, '请选择服务'),
    staff: text(30, 1, '请选择服务员工'),
    time: given(moment, '请选择正确的到店时间'),
    remark: text(500),
  }),
  async run(outsider, { service, staff: name, time: arrival_time, ...visitor }) {
    const { consumer_subscribe, pay_type } = await bookingSettings(outsider)
    if (consumer_subscribe !== '1') refuse('门店未开放自助预约')
    const { tx, store } = outsider
    const named = await tx
      .select({ id: product.id })
      .from(product)
      .where(and(eq(product.name, service), await onSale(outsider)))
    const ids = idsOf(named)
    const [chosen] = await bookableServices(outsider, ids)
    if (!chosen) refuse('没有该项目，或不可预约')
    const [person] = await tx
      .select({ id: staff.id })
      .from(staff)
      .where(and(eq(staff.store_id, store), eq(staff.name, name), isNull(staff.deleted_at)))
    if (!person) refuse('没有该员工')

    const open = and(eq(bookings.store_id, store), eq(bookings.mobile, visitor.mobile), inArray(bookings.status, [unpaid, waiting]))
    if ((await tx.$count(bookings, open)) >= mostOpen) refuse(`您已有${mostOpen}个预约，请到店后再约`)
    const member = await memberWith(outsider, visitor.mobile)
    const deposit = pay_type === '1' && !member?.holds ? chosen.deposit : '0.00'
    const booking = {
      ...visitor,
      users_id: member?.id ?? null,
      arrival_time,
      products: [{ product_id: chosen.id, number: 1 }],
      staffs: [person.id],
    }
    const id = await book(outsider, booking, deposit)
    if (!Number(deposit)) return pushBooking(outsider, id)
    await payDeposit(outsider, { id, money: deposit, title: '预约定金', payee: await payeeOf(outsider) })
    return { 待付定金: deposit }
  },
})

/** A member is known by his number. Who holds a card of the store's is trusted to come. */
async function memberWith(shop: Shop, mobile: string) {
  const id = await findByMobile(shop, mobile)
  if (!id) return null
  const cards = await shop.tx.$count(users_card, and(eq(users_card.users_id, id), isNull(users_card.deleted_at)))
  return { id, holds: cards > 0 }
}
