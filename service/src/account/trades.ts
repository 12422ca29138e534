// The trades of the shops. Their ids are kept in stores' rows and decide what the app offers.
import type { Trade, TradeCalls } from '@velmora/contract/account/trades'
import { eq } from 'drizzle-orm'
import { z } from 'zod'
import { calls } from '../platform/http/calls'
import { id } from '../platform/input'
import { store } from '../platform/schema'
import { noRight, refuse, type Shop } from '../platform/shop'

const services: Trade[] = [
  { id: 1, name: '汽车养护' },
  { id: 2, name: '美容美体' },
  { id: 3, name: '美发造型' },
  { id: 4, name: '美甲美睫' },
  { id: 5, name: '养生足疗' },
  { id: 13, name: '洗浴汗蒸' },
  { id: 15, name: '中医理疗' },
  { id: 8, name: '健身瑜伽' },
  { id: 10, name: '教育培训' },
  { id: 11, name: '儿童乐园' },
  { id: 14, name: '洗衣洗鞋' },
  { id: 9, name: '宠物护理' },
  { id: 6, name: '棋牌茶室' },
  { id: 7, name: '台球影咖' },
  { id: 12, name: '摄影写真' },
  { id: 16, name: '母婴护理' },
  { id: 17, name: '其他服务' },
]

const retail: Trade[] = [
  { id: 18, name: '服装鞋帽' },
  { id: 19, name: '美妆护肤' },
  { id: 20, name: '母婴用品' },
  { id: 21, name: '咖啡茶饮' },
  { id: 25, name: '烘焙甜品' },
  { id: 22, name: '超市便利' },
  { id: 23, name: '生鲜水果' },
  { id: 24, name: '其他零售' },
]

const trades = { all: [{ data: services }, { data: retail }] }

const names = new Map([...services, ...retail].map(({ id, name }) => [id, name]))

/** Empty while none has been chosen. */
export const tradeName = (id: number) => names.get(id) ?? ''

export function knownTrade(id: number) {
  if (!names.has(id)) refuse('请选择行业')
}

/** Whoever signs in first chooses the trade; later it is part of the store's data. */
async function setTrade({ tx, store: storeId, can }: Shop, { id }: { id: number }): Promise<null> {
  knownTrade(id)
  const [current] = await tx.select({ industry_id: store.industry_id }).from(store).where(eq(store.id, storeId))
  if (current!.industry_id && !can('shopInfo')) refuse(noRight)
  await tx.update(store).set({ industry_id: id }).where(eq(store.id, storeId))
  return null
}

export default calls<TradeCalls>({
  '/industry': { open: true, run: () => trades },
  '/industry/update': { writes: true, anybody: 'what was sent says which right it takes', input: z.object({ id }), run: setTrade },
})
