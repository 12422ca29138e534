// The bank card and the WeChat account to which a store's money is paid out.
import type { PayoutAccount, PayoutAccountCalls, WithdrawalBankCard } from '@velmora/contract/finance/payout-account'
import { eq, getTableColumns } from 'drizzle-orm'
import { z } from 'zod'
import { makerColumns } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { text } from '../platform/input'
import { admin } from '../platform/schema'
import { refuse, type Shop, type Steps, type SignedIn } from '../platform/shop'
import { payout_account } from './schema'

const card = { bank_name: '', bank_code: '', bank: '', bank_number: '', card_by: null }
const wechat = { wx_openid: '', wx_avatar: '', wx_nickname: '' }

export async function payoutAccount({ tx, store }: Pick<Shop, 'tx' | 'store'>): Promise<Omit<PayoutAccount, 'wx_typed'>> {
  const { store_id, admin_id, ...account } = getTableColumns(payout_account)
  const [bound] = await tx
    .select({ ...account, card_by: makerColumns })
    .from(payout_account)
    .leftJoin(admin, eq(admin.id, admin_id))
    .where(eq(store_id, store))
  return bound ?? { ...card, ...wechat }
}

/** What of it this person may know: nobody learns more than he may change. */
export async function knownPayoutAccount(shop: SignedIn): Promise<PayoutAccount> {
  return {
    ...(await payoutAccount(shop)),
    ...(shop.can('account') ? {} : card),
    ...(shop.admin.is_admin === 1 ? {} : wechat),
    wx_typed: shop.outside.played ? 1 : 0,
  }
}

async function bind({ tx, store }: Shop, account: Partial<typeof payout_account.$inferInsert>) {
  await tx
    .insert(payout_account)
    .values({ ...account, store_id: store })
    .onConflictDoUpdate({ target: payout_account.store_id, set: account })
  return null
}

async function bindCard(steps: Steps, sent: WithdrawalBankCard) {
  const banks = await steps.outside.merchants.banks()
  if (!banks.some(({ code }) => code === sent.bank_code)) refuse('请选择正确的银行名称')
  return steps.transact(shop => bind(shop, { ...sent, admin_id: shop.admin.id }))
}

async function bindWechat(steps: Steps, { code }: { code: string }) {
  const found = (await steps.outside.wechat(code)) ?? refuse('微信授权已失效，请重试')
  return steps.transact(shop => bind(shop, { wx_openid: found.openid, wx_avatar: found.avatar, wx_nickname: found.nickname }))
}

const cardForm = z.object({
  bank_name: text(50, 1, '请输入开卡人姓名'),
  bank_code: text(20, 1, '请选择正确的银行名称'),
  bank: text(100, 1, '请输入开户行'),
  bank_number: text(21, 1, '请输入银行卡卡号').pipe(z.string().regex(/^\d+$/, '银行卡卡号只能是数字')),
})

export default calls<PayoutAccountCalls>({
  '/bank': { steps: ({ outside }) => outside.merchants.banks() },
  '/bindBank': { writes: true, right: 'account', input: cardForm, steps: bindCard, done: '绑定成功' },
  '/bindWechat': { writes: true, admin: true, input: z.object({ code: text(200, 1) }), steps: bindWechat },
})
