import type { TestShop } from '../platform/testing'

/** Lets whoever decides do so, on the sandbox page: about the latest request of this kind. */
export const outsiders = (shop: TestShop) => async (kind: string, status: 'approved' | 'refused' | 'unsigned', reason?: string) => {
  const headers = { 'sandbox-key': 'test' }
  const { list } = (await shop.http.inject({ url: '/sandbox/reviews', headers })).json<{ list: { id: string; kind: string }[] }>()
  const { id } = list.find(review => review.kind === kind)!
  await shop.http.inject({ method: 'POST', url: `/sandbox/review/${id}`, payload: { status, reason }, headers })
}
