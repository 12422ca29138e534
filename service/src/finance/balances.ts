// What a store has with the platform: always the sum of what came in less what it withdrew.
import type { MoneyLogTotals } from '@velmora/contract/finance/online-balance'
import type { Flag, Money } from '@velmora/contract/wire'
import { and, eq, isNotNull, sql } from 'drizzle-orm'
import { invite } from '../home/schema'
import { sumOf } from '../platform/database/sums'
import { asMoney, sum } from '../platform/money'
import { refuse, type Shop } from '../platform/shop'
import { OnlineStatus } from './online-ledger'
import { online_ledger, withdrawal } from './schema'

type Account = Pick<Shop, 'tx' | 'store'>

/** What was paid out, and what waits for it: a refused withdrawal never left the account. */
async function withdrawn({ tx, store }: Account, from: Flag) {
  const sumWith = (status: number) => sumOf(withdrawal.money, eq(withdrawal.status, status))
  const [row] = await tx
    .select({ paid: sumWith(1), drawing: sumWith(0) })
    .from(withdrawal)
    .where(and(eq(withdrawal.store_id, store), eq(withdrawal.invite, from)))
  return row!
}

export async function onlineBalance(shop: Account): Promise<MoneyLogTotals> {
  const { tx, store } = shop
  const sumWith = (status: number) => sumOf(sql`${online_ledger.value} - ${online_ledger.commission}`, eq(online_ledger.status, status))
  const [came] = await tx
    .select({ done: sumWith(OnlineStatus.done), open: sumWith(OnlineStatus.open) })
    .from(online_ledger)
    .where(eq(online_ledger.store_id, store))
  const { done, open: frozen } = came!
  const { paid, drawing } = await withdrawn(shop, 0)
  const money = asMoney(sum([done, `-${paid}`, `-${drawing}`]))
  return { money, drawing_money: drawing, frozen, total: asMoney(sum([money, drawing, frozen])) }
}

/** What is left of the reward for bringing other merchants. */
export async function inviteBalance(shop: Account): Promise<Money> {
  const [earned] = await shop.tx
    .select({ money: sumOf(invite.bonus) })
    .from(invite)
    .where(and(eq(invite.store_id, shop.store), isNotNull(invite.successful)))
  const { paid, drawing } = await withdrawn(shop, 1)
  return asMoney(sum([earned!.money, `-${paid}`, `-${drawing}`]))
}

/** Before a store closes: nobody could withdraw what is left, or what comes back from a withdrawal that is refused. */
export async function checkPaidOut(shop: Account, name: string) {
  const { total, money, frozen } = await onlineBalance(shop)
  if (Number(money) < 0) refuse(`${name}的账户余额为￥${money}，请待线上收款补足后再试`)
  // That cannot be withdrawn yet.
  if (Number(frozen)) refuse(`${name}还有已付款的预约或商城订单未完成，请先处理`)
  const left = sum([total, await inviteBalance(shop), (await withdrawn(shop, 1)).drawing])
  if (left.gt(0)) refuse(`${name}的账户余额还有￥${asMoney(left)}，请先提现，到账后再试`)
}
