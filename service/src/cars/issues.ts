// What was found on a car beside that for which it came: the customer reads of it at once.
import type { CarIssueCalls } from '@velmora/contract/cars/orders'
import type { Flag, Id } from '@velmora/contract/wire'
import { asc, eq } from 'drizzle-orm'
import { z } from 'zod'
import { readMember } from '../members/profile/record'
import { writeTo } from '../messaging/outgoing'
import { timeText } from '../platform/dates'
import { calls, type Read } from '../platform/http/calls'
import { id, json, lines, text } from '../platform/input'
import { filledText } from '../platform/outside/texts'
import { store } from '../platform/schema'
import { refuse, type Shop } from '../platform/shop'
import { readOrder, right } from './orders'
import { car_issue } from './schema'

async function issuesOf(shop: Shop, { order_id }: { order_id: Id }) {
  await readOrder(shop, order_id)
  const rows = await shop.tx.select().from(car_issue).where(eq(car_issue.order_id, order_id)).orderBy(asc(car_issue.id))
  return { list: rows.map(({ id, issue, images, created_at }) => ({ id, issue, images, created_at: timeText(created_at) })) }
}

async function addIssue(shop: Shop, sent: Read<CarIssueCalls['/car/issue/create']['sent']>): Promise<{ told: Flag }> {
  const { order_id, issue, images } = sent
  if (!issue && !images.length) refuse('请输入文字描述或上传图片')
  const { users_id, car_number } = await readOrder(shop, order_id)
  await shop.tx.insert(car_issue).values({ order_id, issue, images, created_at: shop.now() })
  const [{ nickname: storeName }] = (await shop.tx.select().from(store).where(eq(store.id, shop.store))) as [typeof store.$inferSelect]
  const { openid } = await readMember(shop, users_id)
  const found = issue || '详情请看到店照片'
  await writeTo(shop, { kind: 'wechat', about: '隐藏问题' }, [
    { to: openid, ...filledText('car_issue', { store: storeName, car: car_number || '爱车', found }) },
  ])
  return { told: openid ? 1 : 0 }
}

export default calls<CarIssueCalls>({
  '/car/issue/index': { right, input: z.object({ order_id: id }), run: issuesOf },
  '/car/issue/create': {
    writes: true,
    right,
    done: ({ told }) => (told ? '已保存，并微信通知客户' : '已保存，客户未关注公众号，请电话告知'),
    input: z.object({ order_id: id, issue: text(2000), images: json(lines(text(500), 50), []) }),
    run: addIssue,
  },
})
