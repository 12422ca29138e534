// Members bring others, and are rewarded for it.
import type { ReferralCalls } from '@velmora/contract/marketing/referral'
import type { Id } from '@velmora/contract/wire'
import { z } from 'zod'
import { readMember } from '../../members/profile/record'
import { findByMobile, saveMember } from '../../members/profile/save'
import { lockChain } from '../../platform/chain'
import { calls } from '../../platform/http/calls'
import { id, mobile, money, oneOrTwo, optionalId, page, text } from '../../platform/input'
import { act } from '../../platform/outside/acts'
import { codePicture } from '../../platform/qr'
import { refuse, type Shop } from '../../platform/shop'
import { checkMembers, deleteSet, listSets, readSet, saveSet, setForm } from './sets'
import { askForPayout, decideWithdrawal, listWithdrawals } from './withdrawals'

/** For a member who has none. Another one in his place is chosen on the member's page. */
async function bind(shop: Shop, { parent_id, users_id }: { parent_id: Id; users_id: Id }): Promise<null> {
  // Before any member, as by every change of a referrer.
  await lockChain(shop)
  if ((await readMember(shop, users_id)).parent_id) refuse('该被推荐人已有推荐人')
  await saveMember(shop, { id: users_id, parent_id })
  return null
}

const register = act({
  who: '顾客',
  what: '通过推荐链接注册',
  fields: { parent: '推荐人手机号', mobile: '手机号', name: '姓名' },
  input: z.object({ parent: mobile, mobile, name: text(50) }),
  async run(shop, { parent, ...sent }) {
    const parent_id = (await findByMobile(shop, parent)) ?? refuse('没有该推荐人')
    await saveMember(shop, { ...sent, parent_id })
  },
})

const withdraw = act({
  who: '会员',
  what: '申请奖励金提现',
  fields: { mobile: '手机号', money: '金额', alipay: '支付宝账号', wechat: '或微信号' },
  input: z.object({ mobile, money, alipay: text(50), wechat: text(50) }),
  async run(shop, { mobile, money, alipay, wechat }) {
    const account = alipay || wechat || refuse('请输入收款账号')
    const users_id = (await findByMobile(shop, mobile)) ?? refuse('没有该会员')
    await askForPayout(shop, users_id, money, payoutTo(alipay ? 'ALIPAY' : 'WECHAT', account))
  },
})

/** With the picture of a payment code, as customers send one. */
export const payoutTo = (account_type: 'ALIPAY' | 'WECHAT', account: string) => ({
  account_type,
  account,
  image: codePicture(`pay/${account_type}/${account}`),
})

export const referralActs = [register, withdraw]

const right = 'recommendReturn'

export default calls<ReferralCalls>({
  '/recommend/index': { right, input: z.object(page), run: listSets },
  '/recommend/get': { right, input: z.object({ id }), run: readSet },
  '/recommend/check': { right, input: z.object({ id: optionalId.optional(), user_ids: z.string() }), run: checkMembers },
  '/recommend/set': { writes: true, right, done: '保存成功', input: setForm, run: saveSet },
  '/recommend/delete': { writes: true, right, done: '删除成功', input: z.object({ id: optionalId }), run: deleteSet },
  '/recommend/reward': { writes: true, right, input: z.object({ parent_id: id, users_id: id }), run: bind },
  '/reword/list': { right, input: z.object({ ...page, name: text(50).optional() }), run: listWithdrawals },
  '/reword/check': {
    writes: true,
    right,
    input: z.object({ id, status: oneOrTwo }),
    run: decideWithdrawal,
  },
})
