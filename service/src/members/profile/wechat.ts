import { and, eq } from 'drizzle-orm'
import { z } from 'zod'
import { mobile, text } from '../../platform/input'
import { act } from '../../platform/outside/acts'
import { refuse } from '../../platform/shop'
import { users } from '../schema'
import { findByMobile } from './save'

/** From then on the store can write to his WeChat. */
export const followStore = act({
  who: '会员',
  what: '关注公众号',
  fields: { mobile: '手机号', openid: '微信号' },
  input: z.object({ mobile, openid: text(100, 1, '请填写微信号') }),
  async run(shop, { mobile, openid }) {
    const id = (await findByMobile(shop, mobile)) ?? refuse('没有该会员')
    // He may have been somebody else here before.
    await shop.tx
      .update(users)
      .set({ openid: '' })
      .where(and(eq(users.store_id, shop.store), eq(users.openid, openid)))
    await shop.tx.update(users).set({ openid }).where(eq(users.id, id))
  },
})
