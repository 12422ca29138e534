// Merchants who came by another merchant's poster, and the reward for them.
import type { InviteCalls, InvitedMerchant } from '@velmora/contract/home/invites'
import type { Flag, Money, PagedList } from '@velmora/contract/wire'
import { eq, sql } from 'drizzle-orm'
import { z } from 'zod'
import { inviteBalance } from '../finance/balances'
import { pageOf } from '../platform/database/lists'
import { calls } from '../platform/http/calls'
import { page } from '../platform/input'
import { store } from '../platform/schema'
import { readSetting } from '../platform/settings'
import type { Shop } from '../platform/shop'
import { invite } from './schema'

/** The reward is the same for all stores; without one there is no programme. */
export async function inviteReward(shop: Shop): Promise<{ invite_status: Flag; invite_price: Money; invite_money: Money }> {
  const { price } = await readSetting({ tx: shop.tx, store: 0 }, 'invite', { price: '0.00' })
  return { invite_status: Number(price) > 0 ? 1 : 0, invite_price: price, invite_money: await inviteBalance(shop) }
}

async function invitedMerchants(shop: Shop, page: { page: number; limit: number }): Promise<PagedList<InvitedMerchant>> {
  const rows = shop.tx
    .select({
      id: invite.id,
      store: { avatar: store.avatar, nickname: store.nickname, mobile: store.mobile },
      successful: sql<Flag>`(${invite.successful} is not null)::int`,
      bonus: invite.bonus,
    })
    .from(invite)
    .innerJoin(store, eq(store.id, invite.invited_id))
  return pageOf(shop, invite, eq(invite.store_id, shop.store), page, { rows })
}

export default calls<InviteCalls>({
  '/invite/list': { input: z.object(page), run: invitedMerchants },
})
