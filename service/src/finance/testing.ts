import type { TestShop } from '../platform/testing'

/** Lets whoever decides do so, on the sandbox page: about the latest request of this kind. */
export const outsiders = (shop: TestShop) => async (kind: string, status: 'approved' | 'refused' | 'unsigned', reason?: string) => {
  const { list } = await shop.sandbox<{ list: { id: string; kind: string }[] }>('reviews')
  const { id } = list.find(review => review.kind === kind)!
  await shop.sandbox(`review/${id}`, { status, reason })
}
