// A post that may come again, because its reply was lost, is carried out once.
import type { ApiResponse } from '@velmora/contract/wire'
import { and, eq } from 'drizzle-orm'
import { request_keys } from './schema'
import { digest } from './session'
import { refuse, type Shop } from './shop'

const row = (shop: Shop, path: string, key: string) =>
  and(
    eq(request_keys.store_id, shop.store),
    eq(request_keys.admin_id, shop.admin.id),
    eq(request_keys.path, path),
    eq(request_keys.key, key),
  )

/** Takes the key, or answers what the same post got before; one still under way is waited for. */
export async function claim(shop: Shop, path: string, key: string, sent: unknown): Promise<ApiResponse | undefined> {
  // It begins with the store in which the screen was opened.
  const store = Number.parseInt(key)
  if (store && store !== shop.store) refuse('门店已切换，请重新操作')
  const body = digest(JSON.stringify(sent ?? null))
  const claimed = await shop.tx
    .insert(request_keys)
    .values({ store_id: shop.store, admin_id: shop.admin.id, path, key, body })
    .onConflictDoNothing()
    .returning({ key: request_keys.key })
  if (claimed.length) return

  const [earlier] = await shop.tx.select().from(request_keys).where(row(shop, path, key))
  if (earlier!.body === body) return earlier!.reply as ApiResponse
  const time = earlier!.created_at.toTimeString().slice(0, 5)
  refuse(`${time} 提交的内容已经保存成功，本次改动没有保存，请核对记录`)
}

export async function keepReply(shop: Shop, path: string, key: string, reply: ApiResponse) {
  await shop.tx.update(request_keys).set({ reply }).where(row(shop, path, key))
}
