// Money that a store has paid out to itself. It is set aside at once, and is back in the balance if that is refused.
import type { LedgerPage } from '@velmora/contract/finance/online-balance'
import { leastToBank, WithdrawalType, type WithdrawalCalls, type WithdrawalRow } from '@velmora/contract/finance/withdrawals'
import type { Flag, Money } from '@velmora/contract/wire'
import { and, eq, gte, ne } from 'drizzle-orm'
import { z } from 'zod'
import { lockStore } from '../platform/chain'
import { pageOf } from '../platform/database/lists'
import { sumOf } from '../platform/database/sums'
import { timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { code, money, page } from '../platform/input'
import { Decimal } from '../platform/money'
import { decidedOutside } from '../platform/outside/reviews'
import { refuse, type SignedIn } from '../platform/shop'
import { inviteBalance, onlineBalance } from './balances'
import { payoutAccount } from './payout-account'
import { withdrawal } from './schema'

/** What WeChat pays out at a time, and in a day. */
const mostAtOnce = 100
const mostOfDay = 200
const mostOpen = 10

const reviewPayout = decidedOutside('提现', async ({ tx, now }, id, { status, reason }) => {
  if (status !== 'approved' && status !== 'refused') return
  await tx
    .update(withdrawal)
    .set({ status: status === 'approved' ? 1 : 2, reason, decided_at: now() })
    .where(eq(withdrawal.id, id))
})

const withdraw =
  (invite: Flag) =>
  async (shop: SignedIn, { type, money }: { type: WithdrawalType; money: Money }): Promise<null> => {
    const { tx, admin, now } = shop
    if (!(Number(money) > 0)) refuse('请输入提现金额')
    // One at a time, or two phones would take the same money.
    await lockStore(tx, shop.store)
    // Each is decided by hand.
    if ((await tx.$count(withdrawal, and(eq(withdrawal.store_id, shop.store), eq(withdrawal.status, 0)))) >= mostOpen)
      refuse(`已有${mostOpen}笔提现待审核，请稍后再试`)

    const { wx_avatar, wx_nickname, wx_openid, card_by, ...card } = await payoutAccount(shop)
    const toBank = type === WithdrawalType.bank
    if (toBank) {
      if (!card.bank_code || !card.bank_name) refuse('请先绑定银行卡')
      if (Number(money) < leastToBank) refuse(`金额低于${leastToBank}元，请选择提现至微信零钱`)
    } else {
      if (!wx_openid) refuse('请先绑定微信账号')
      if (Number(money) > mostAtOnce) refuse(`提现到微信，单笔限${mostAtOnce}元`)
      if (new Decimal(await sentToday(shop)).plus(money).gt(mostOfDay)) refuse(`提现到微信，每日限${mostOfDay}元`)
    }
    const balance = invite ? await inviteBalance(shop) : (await onlineBalance(shop)).money
    if (new Decimal(money).gt(balance)) refuse('提现金额不能大于账户金额')

    const target = toBank ? card : { wx_openid }
    const [made] = await tx
      .insert(withdrawal)
      .values({ ...target, store_id: shop.store, admin_id: admin.id, invite, type, money, created_at: now() })
      .returning({ id: withdrawal.id })
    const account = toBank ? `银行卡 ${card.bank_name} ${await bankOf(shop, card)} ${card.bank_number}` : `微信 ${wx_nickname}`
    await reviewPayout(shop, made!.id, `￥${money} 到${account}`)
    return null
  }

/** Branches are often written without their bank. */
async function bankOf({ outside }: SignedIn, { bank_code, bank }: { bank_code: string; bank: string }) {
  const found = (await outside.merchants.banks()).find(({ code }) => code === bank_code)
  return `${found?.name ?? bank_code} ${bank}`
}

/** Of both balances: it is one account of WeChat's. */
async function sentToday({ tx, store, now }: SignedIn): Promise<Money> {
  const midnight = new Date(new Date(now()).setHours(0, 0, 0, 0))
  const [sent] = await tx
    .select({ money: sumOf(withdrawal.money) })
    .from(withdrawal)
    .where(
      and(
        eq(withdrawal.store_id, store),
        eq(withdrawal.type, WithdrawalType.wechat),
        ne(withdrawal.status, 2),
        gte(withdrawal.created_at, midnight),
      ),
    )
  return sent!.money
}

const withdrawals =
  (invite: Flag) =>
  async (shop: SignedIn, sent: { page: number; limit: number }): Promise<LedgerPage<WithdrawalRow>> => {
    const { id, status, type, money, bank_number, created_at, reason } = withdrawal
    const ownWithdrawals = and(eq(withdrawal.store_id, shop.store), eq(withdrawal.invite, invite))
    const rows = shop.tx.select({ id, status, type, money, bank_number, created_at, reason }).from(withdrawal)
    const { list, ...paging } = await pageOf(shop, withdrawal, ownWithdrawals, sent, { rows })
    return { ...paging, data: list.map(row => ({ ...row, created_at: timeText(row.created_at) })) }
  }

const form = z.object({
  type: code(WithdrawalType, '请选择提现方式'),
  money,
})

export default calls<WithdrawalCalls>({
  '/draw': { writes: true, admin: true, input: form, run: withdraw(0) },
  '/invite/draw': { writes: true, admin: true, input: form, run: withdraw(1) },
  '/drawList': { admin: true, input: z.object(page), run: withdrawals(0) },
  '/invite/drawList': { admin: true, input: z.object(page), run: withdrawals(1) },
})
