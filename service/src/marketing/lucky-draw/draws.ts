// What members draw, outside this app.
import { randomInt } from 'node:crypto'
import { PaymentMethodId } from '@velmora/contract/codes'
import { MallOrderType } from '@velmora/contract/mall/orders'
import { LuckyDrawType, type LuckyDrawEntry, type LuckyDrawPrize } from '@velmora/contract/marketing/lucky-draw'
import type { Id, Money, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, eq, getTableColumns, inArray, isNotNull, isNull } from 'drizzle-orm'
import { z } from 'zod'
import { bookOnline, payeeOf } from '../../finance/online-ledger'
import { placeOrder } from '../../mall/place'
import { returnOrder } from '../../mall/refunds'
import { mall_hand_over } from '../../mall/schema'
import { handOut } from '../../members/coupons'
import { moveMember } from '../../members/ledger'
import { membersFoundBy } from '../../members/profile/list'
import { findByMobile } from '../../members/profile/save'
import { users } from '../../members/schema'
import { pageOf } from '../../platform/database/lists'
import { seconds, timeText } from '../../platform/dates'
import { follower } from '../../platform/followers'
import { mobile } from '../../platform/input'
import { act } from '../../platform/outside/acts'
import { customerPayment } from '../../platform/outside/in-app'
import { needRight, refuse, type Shop } from '../../platform/shop'
import { amountLine, nothingChosen } from '../../sales/checkouts/input'
import { returnPaid } from '../../sales/settle/refund'
import { settle } from '../../sales/settle/settle'
import { settledBy } from '../../sales/settle/write-record'
import { customerColumns, shownCustomer } from '../activities/shown'
import { coupon, lucky_draw } from '../schema'
import { allDraws } from './prizes'
import { openFor } from './rules'

const { free, points, money } = LuckyDrawType

/** Where the wheel stops. */
const spin = () => randomInt(allDraws)

/** Answers the prize, or what has to be paid first. */
export async function draw(
  shop: Shop,
  users_id: Id,
  type: LuckyDrawType,
  place = spin(),
): Promise<{ prize: LuckyDrawPrize } | { due: Money }> {
  const { prizes, integral, pay } = await openFor(shop, users_id, type)
  const cost = type === points ? { pay_integral: integral } : type === money ? { pay } : {}
  const [begun] = await shop.tx
    .insert(lucky_draw)
    .values({ store_id: shop.store, users_id, type, ...cost, created_at: shop.now() })
    .returning()
  if (type === money) {
    await payForDraw(shop, { id: begun!.id, money: pay, title: '抽奖', payee: await payeeOf(shop) })
    return { due: pay }
  }
  if (type === points) await moveMember(shop, { users_id, field: 'integral', value: -integral, type_name: '积分抽奖' })
  return { prize: await win(shop, begun!, prizes, place) }
}

type Draw = typeof lucky_draw.$inferSelect

/** `record_id`: the bill of a draw that was paid for; its refund takes back what was won. */
async function win(shop: Shop, { id, users_id }: Draw, prizes: LuckyDrawPrize[], place: number, record_id?: Id): Promise<LuckyDrawPrize> {
  const prize = prizes.find(({ probability }) => (place -= probability) < 0)!
  const { balance, integral, coupon_id, product_id } = prize
  const won = { users_id, record_id, type_name: '抽奖中奖' }
  if (Number(balance)) await moveMember(shop, { ...won, field: 'money', value: balance })
  if (integral) await moveMember(shop, { ...won, field: 'integral', value: integral })
  if (coupon_id) {
    // It was promised, whether or not the store still has it.
    const found = await shop.tx.select({ id: coupon.id, validity: coupon.validity }).from(coupon).where(eq(coupon.id, coupon_id))
    const from = record_id ? { source: 'record', source_id: record_id } : { source: 'draw', source_id: id }
    const coupons = found.map(one => ({ ...one, number: 1 }))
    await handOut(shop, [users_id], coupons, { ...from, start_time: shop.now() })
  }
  const lines = [{ product_id: product_id!, number: 1, price: '0.00' }]
  const order = product_id ? await placeOrder(shop, { users_id, type: MallOrderType.luckyDraw, lines }) : undefined
  await shop.tx.update(lucky_draw).set({ prize, order_id: order?.id, created_at: shop.now() }).where(eq(lucky_draw.id, id))
  return prize
}

/** Where he may not draw any more, his money goes back. */
const payForDraw = customerPayment('draw', async (shop, id, payee) => {
  const [begun] = await shop.tx.select().from(lucky_draw).where(eq(lucky_draw.id, id))
  const { users_id, pay } = begun ?? refuse('该抽奖已失效')
  const { prizes } = await openFor(shop, users_id, money)
  const record = await settle(shop, {
    ...nothingChosen,
    from: 'prepaid',
    users_id,
    use_balance: false,
    created_at: shop.now(),
    due: pay,
    lines: [{ ...amountLine(pay), typed: true }],
    pay: [{ id: PaymentMethodId.wechat, money: pay }],
    sources: [{ source: 'draw', id }],
    info: { remark: '抽奖' },
  })
  await bookOnline(shop, { source: 'draw', source_id: id, value: pay, payee })
  await win(shop, begun!, prizes, spin(), record.id)
})

export const returnDraws = follower({
  name: 'draws that were paid for',
  find: ({ tx }, { id }) => settledBy(tx, id, 'draw'),
  async run(shop, bill, ids: Id[]) {
    for (const id of ids) {
      await returnPaid(shop, bill.id, 'draw', id)
      const [drawn] = await shop.tx.select({ order_id: lucky_draw.order_id }).from(lucky_draw).where(eq(lucky_draw.id, id))
      if (drawn?.order_id) await returnOrder(shop, drawn.order_id)
    }
  },
})

const ways = { 免费: free, 积分: points, 付款: money }

export const drawPrize = act({
  who: '会员',
  what: '抽奖',
  fields: { mobile: '会员手机号', way: '方式：免费、积分或付款' },
  input: z.object({ mobile, way: z.preprocess(way => way || '免费', z.enum(['免费', '积分', '付款'], '方式为免费、积分或付款')) }),
  async run(shop, { mobile, way }) {
    const drawn = await draw(shop, (await findByMobile(shop, mobile)) ?? refuse('没有该会员'), ways[way])
    return 'due' in drawn ? { 待支付: drawn.due } : { 抽中: drawn.prize.name }
  },
})

/** Those of one member, or of all for whoever looks after the draw. */
export async function listDraws(
  shop: Shop,
  { users_id, search, ...page }: PageQuery & { users_id?: Id | null; search?: string },
): Promise<PagedList<LuckyDrawEntry>> {
  if (!users_id) needRight(shop, 'raffleEvent')
  const { store_id, order_id, ...drawn } = getTableColumns(lucky_draw)
  const rows = shop.tx
    .select({ ...drawn, user: customerColumns, received: mall_hand_over.created_at })
    .from(lucky_draw)
    .leftJoin(users, and(eq(users.id, lucky_draw.users_id), isNull(users.deleted_at)))
    .leftJoin(mall_hand_over, eq(mall_hand_over.order_id, order_id))
  const condition = and(
    eq(store_id, shop.store),
    isNotNull(lucky_draw.prize),
    users_id ? eq(lucky_draw.users_id, users_id) : undefined,
    search ? inArray(lucky_draw.users_id, membersFoundBy(shop, search)) : undefined,
  )
  const { list, ...paging } = await pageOf(shop, lucky_draw, condition, page, { rows })
  return {
    ...paging,
    list: list.map(({ users_id: _, prize, user, received, created_at, ...row }) => ({
      ...row,
      user: user && shownCustomer(shop, user),
      prize: prize!,
      prize_name: prize!.name,
      prize_type: prize!.type,
      status: received ? 1 : 0,
      created_at: timeText(created_at),
      receive_time: seconds(received),
    })),
  }
}
