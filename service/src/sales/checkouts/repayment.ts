import { ConsumptionRecordType, PaymentMethodId } from '@velmora/contract/codes'
import type { RepaymentCalls } from '@velmora/contract/sales/repayment'
import type { Id, Money } from '@velmora/contract/wire'
import { z } from 'zod'
import { serveMember } from '../../members/ledger'
import { follow } from '../../platform/followers'
import { calls } from '../../platform/http/calls'
import { id, money, text, wrongNumber } from '../../platform/input'
import { refuse, type Shop } from '../../platform/shop'
import { moveForBill, writeRecord } from '../settle/write-record'
import type { Pay } from '../types'
import { paidBill, sentPay } from './input'

/** A member pays back what he owes. It is income of that day, since the sale left it out. */
export async function repay(
  shop: Shop,
  { users_id, money, remark, pay }: { users_id: Id; money: Money; remark?: string; pay: Pay['pay'] },
): Promise<{ id: Id }> {
  await serveMember(shop, users_id)
  if (!(Number(money) > 0) || pay.some(({ id }) => id === PaymentMethodId.arrears)) refuse(wrongNumber)
  const bill = { users_id, pay, use_balance: false, created_at: shop.now(), sources: [], info: { remark } }
  const record = await writeRecord(shop, bill, money, { type: ConsumptionRecordType.repayment, type_name: '会员还款', money })
  await moveForBill(shop, record)({ field: 'arrears', value: `-${money}`, remark })
  await follow(shop, shop.hooks.afterSale, record)
  return { id: record.id }
}

export default calls<RepaymentCalls>({
  '/users/repayment': {
    ...paidBill,
    right: 'returnMoney',
    input: z.object({ users_id: id, money, remark: text(500), payment_method: sentPay }),
    run: (shop, { payment_method = [], ...sent }) => repay(shop, { ...sent, pay: payment_method }),
  },
})
