// The pictures at the top of the online mall, and where they lead.
import { MallBannerType, type BannerCalls } from '@velmora/contract/mall/banners'
import type { Id } from '@velmora/contract/wire'
import { and, asc, eq, type SQL } from 'drizzle-orm'
import { z } from 'zod'
import { product } from '../items/schema'
import { checkRow, deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls, type Read } from '../platform/http/calls'
import { code, id, maybe, text } from '../platform/input'
import { notFound, refuse, type Shop } from '../platform/shop'
import { mall_banner } from './schema'

const banners = (shop: Shop, condition?: SQL) =>
  shop.tx
    .select({
      id: mall_banner.id,
      image: mall_banner.image,
      type: mall_banner.type,
      item_id: mall_banner.item_id,
      product: { name: product.name },
      content: mall_banner.content,
    })
    .from(mall_banner)
    .leftJoin(product, eq(product.id, mall_banner.item_id))
    .where(and(ownRows(shop, mall_banner), condition))
    .orderBy(asc(mall_banner.id))

/** Only what its kind needs is kept. */
async function saveBanner(shop: Shop, { id, image, type, item_id, content }: Read<BannerCalls['/banner/post']['sent']>): Promise<null> {
  const goods = type === MallBannerType.goods ? (item_id ?? refuse('请选择商品')) : null
  const poster = type === MallBannerType.poster ? content || refuse('请上传活动彩页图片') : ''
  await checkRow(shop, product, goods, 'product')
  await saveRow(shop, mall_banner, id || undefined, { image, type, item_id: goods, content: poster })
  return null
}

async function bannerInfo(shop: Shop, sent: { id: Id }) {
  const [info] = await banners(shop, eq(mall_banner.id, sent.id))
  return { info: info ?? refuse(notFound) }
}

export default calls<BannerCalls>({
  '/banner/all': { run: async shop => ({ all: await banners(shop) }) },
  '/banner/info': { input: z.object({ id }), run: bannerInfo },
  '/banner/post': {
    writes: true,
    right: 'banner',
    input: z.object({
      id: maybe(id),
      image: text(500, 1, '请上传图片'),
      type: code(MallBannerType, '请选择跳转的项目'),
      item_id: maybe(id),
      content: text(500),
    }),
    run: saveBanner,
    done: '保存成功',
  },
  '/banner/del': {
    writes: true,
    right: 'banner',
    input: z.object({ id }),
    run: (shop, { id }) => deleteRow(shop, mall_banner, id),
    done: '删除成功',
  },
})
