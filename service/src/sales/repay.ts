import type { Id, Money } from '@velmora/contract/wire'
import { findMember } from '../members/ledger'
import { wrongNumber } from '../platform/input'
import { refuse, type Shop } from '../platform/shop'
import type { Pay } from './types'
import { entries, writeRecord } from './write-record'

/** A member pays back what he owes. It is income of that day, since the sale left it out. */
export async function repay(shop: Shop, { users_id, money, remark, pay }: { users_id: Id; money: Money; remark?: string; pay: Pay['pay'] }): Promise<{ id: Id }> {
  await findMember(shop, users_id)
  if (!(Number(money) > 0) || pay.some(({ id }) => id === 5)) refuse(wrongNumber)
  const bill = { users_id, pay, use_balance: false, created_at: shop.now(), sources: [], info: { remark } }
  const record = await writeRecord(shop, bill, money, { type: 6, type_name: '会员还款', money })
  await entries(shop, record)({ field: 'arrears', value: `-${money}`, remark })
  return { id: record.id }
}
