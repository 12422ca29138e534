// The demo shop's online balance: where it is paid out to, what has been so far, and credit for its phones.
import { WithdrawalType } from '@velmora/contract/finance/withdrawals'
import { onlineBalance } from '../../finance/balances'
import { online_ledger, phone_credit, withdrawal } from '../../finance/schema'
import { asMoney, Decimal } from '../../platform/money'
import { daysAgo } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'

const card = { bank_name: '林悦', bank_code: '0308', bank: '杭州滨江支行', bank_number: '6214830112345678' }

/** Days ago, and how much of the balance. */
const payouts: [number, number][] = [
  [33, 0.3],
  [12, 0.3],
  [2, 0.15],
]

export async function fillBalance(call: DemoCall, inside: DemoInside) {
  await call('/bindBank', card)
  await call('/bindWechat', { code: 'demo' })
  await inside(async shop => {
    const { tx, store: store_id, admin, now } = shop
    const { money } = await onlineBalance(shop)
    for (const [days, part] of payouts) {
      const drawn = new Decimal(money).times(part).div(100).floor().times(100)
      if (drawn.lt(200)) continue
      const created_at = daysAgo(now(), days, 11 * 60)
      const row = {
        ...card,
        store_id,
        admin_id: admin.id,
        type: WithdrawalType.bank,
        money: asMoney(drawn),
        status: 1,
        created_at,
        decided_at: created_at,
      }
      await tx.insert(withdrawal).values(row)
    }
    const order = { store_id, admin_id: admin.id, mobile: '13800000001', status: 'success' as const }
    await tx.insert(phone_credit).values([
      { ...order, money: '100.00', pay_price: '96.00', created_at: daysAgo(now(), 40, 15 * 60) },
      { ...order, money: '50.00', pay_price: '48.50', created_at: daysAgo(now(), 9, 10 * 60) },
    ])
  })
}

/** Customers paid as the days went by, not one area after the other. */
export async function sortPayments(_: DemoCall, inside: DemoInside) {
  await inside(async ({ tx }) => {
    const paid = await tx.delete(online_ledger).returning()
    paid.sort((a, b) => a.created_at.getTime() - b.created_at.getTime())
    await tx.insert(online_ledger).values(paid.map(({ id: _, ...payment }) => payment))
  })
}
