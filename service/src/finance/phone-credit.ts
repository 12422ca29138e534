// Credit for mobile phones: ordered, paid in a provider's app, and delivered within days or paid back.
import type { PhoneCreditCalls, TopUpDenomination, TopUpRecord } from '@velmora/contract/finance/phone-credit'
import type { Money, PagedList } from '@velmora/contract/wire'
import { and, eq, ne, sql } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../platform/database/lists'
import { timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { mobile, money, page } from '../platform/input'
import type { Provider } from '../platform/outside'
import { inAppPayment } from '../platform/outside/in-app'
import { returnPayment } from '../platform/outside/payments'
import { decidedOutside } from '../platform/outside/reviews'
import { refuse, type SignedIn, type Steps } from '../platform/shop'
import { phone_credit } from './schema'

const denominations: TopUpDenomination[] = [
  { price: '30.00', pay_price: '29.40' },
  { price: '50.00', pay_price: '48.50' },
  { price: '100.00', pay_price: '96.00' },
  { price: '200.00', pay_price: '191.00' },
  { price: '300.00', pay_price: '286.00' },
  { price: '500.00', pay_price: '475.00' },
]

const kind = 'phone-credit'

const deliverCredit = decidedOutside('话费充值', async (books, id, { status }) => {
  const statusNames = { waiting: 'recing', unsigned: 'recing', approved: 'success', refused: 'returned' } as const
  await books.tx.update(phone_credit).set({ status: statusNames[status] }).where(eq(phone_credit.id, id))
  if (status === 'refused') await returnPayment(books, kind, id)
})

const payForCredit = inAppPayment(kind, async (books, id) => {
  const [order] = await books.tx.update(phone_credit).set({ status: 'wait' }).where(eq(phone_credit.id, id)).returning()
  await deliverCredit(books, id, `${order!.mobile} 充 ${order!.money} 元`)
})

async function orderCredit(steps: Steps, sent: { mobile: string; pay_method: Provider; money: Money }) {
  const { mobile, pay_method: provider } = sent
  const { price, pay_price } = denominations.find(({ price }) => price === sent.money) ?? refuse('请选择充值金额')
  const id = await steps.transact(async ({ tx, store, admin, now }) => {
    const order = { store_id: store, admin_id: admin.id, mobile, money: price, pay_price, created_at: now() }
    const [made] = await tx.insert(phone_credit).values(order).returning({ id: phone_credit.id })
    return made!.id
  })
  return { res: await payForCredit(steps, { id, money: pay_price, provider, title: `话费充值 ${mobile}` }) }
}

/** An order counts once it has been paid. */
const paidOrders = ({ store }: SignedIn) => and(eq(phone_credit.store_id, store), ne(phone_credit.status, 'unpaid'))

const toppedUp = (shop: SignedIn) =>
  shop.tx
    .select({ mobile: phone_credit.mobile })
    .from(phone_credit)
    .where(paidOrders(shop))
    .groupBy(phone_credit.mobile)
    .orderBy(sql`max(${phone_credit.id}) desc`)
    .limit(50)

async function orders(shop: SignedIn, sent: { page: number; limit: number }): Promise<PagedList<TopUpRecord>> {
  const { list, ...paging } = await pageOf(shop, phone_credit, paidOrders(shop), sent)
  return {
    ...paging,
    list: list.map(({ id, mobile, money, pay_price, status, created_at }) => ({
      id,
      mobile,
      money,
      pay_price,
      status: status as TopUpRecord['status'],
      refund: status === 'returned' ? 1 : 0,
      submit_at: timeText(created_at),
    })),
  }
}

/** No other numbers can be topped up. */
const realMobile = mobile.pipe(z.string().regex(/^1[3-9]/, '手机号不正确'))
const form = z.object({ mobile: realMobile, pay_method: z.enum(['wechat', 'alipay']), money })

export default calls<PhoneCreditCalls>({
  '/charge/config': { run: () => denominations },
  '/charge/history': { run: toppedUp },
  '/charge/form': { writes: true, anybody: 'whoever orders it pays for it', input: form, steps: orderCredit },
  '/charge/list': { input: z.object(page), run: orders },
})
