import type { Id } from '@velmora/contract/wire'
import type { TestUser } from '../platform/testing'

/** New goods, and how many a store has of them now. */
export async function goodsIn(at: TestUser, name: string, about: object = {}) {
  const { uuid } = await at.call('/product/post', { type: 1, name, price: '20', cost: '8', ...about })
  const id: Id = (await at.call('/product/info', { uuid }))[0]!.id
  return { id, uuid, left: async (store = at) => (await store.call('/product/info', { uuid }))[0]!.stock }
}
