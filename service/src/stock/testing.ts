import type { Id } from '@velmora/contract/wire'
import type { TestUser } from '../platform/testing'

/** New goods, and how many a store has of them now. */
export async function goodsIn(shop: TestUser, name: string, fields: object = {}) {
  const { uuid } = await shop.call('/product/post', { type: 1, name, price: '20', cost: '8', ...fields })
  const id: Id = (await shop.call('/product/info', { uuid }))[0]!.id
  return { id, uuid, left: async (store = shop) => (await store.call('/product/info', { uuid }))[0]!.stock }
}
