// What whoever runs the service shows in every store: notices, pictures of the home tab, tutorials, and how to reach him.
import type { HomeBanner, Notice, NoticeCalls, Tutorial } from '@velmora/contract/home/notices'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq, gte, isNull, sql } from 'drizzle-orm'
import { renderSVG } from 'uqr'
import { z } from 'zod'
import { supply_goods } from '../mall/schema'
import { supplyCategories, supplyGoods } from '../mall/supply'
import { calls } from '../platform/http/calls'
import { id, text } from '../platform/input'
import { act } from '../platform/outside/acts'
import { escapeHtml } from '../platform/outside/page'
import { svgAddress } from '../platform/qr'
import { admin } from '../platform/schema'
import { readSetting, saveSetting } from '../platform/settings'
import { notFound, refuse, type Shop, type SignedIn } from '../platform/shop'
import { home_banner, news, news_read, tutorial } from './schema'

async function noticeList({ tx }: Shop): Promise<{ list: Notice[] }> {
  return { list: await tx.select({ id: news.id, title: news.title }).from(news).orderBy(desc(news.created_at), desc(news.id)).limit(100) }
}

/** Whoever opens a notice has read it. */
async function readNotice({ tx, admin: { id: admin_id } }: SignedIn, { id }: { id: Id }): Promise<{ info: { content: string } }> {
  const [info] = await tx.select({ content: news.content }).from(news).where(eq(news.id, id))
  if (!info) refuse(notFound)
  await tx.insert(news_read).values({ admin_id, news_id: id }).onConflictDoNothing()
  return { info }
}

/** Notices since the account exists that it has not opened. */
export async function unreadNotices({ tx, admin: { id } }: SignedIn): Promise<number> {
  const [row] = await tx
    .select({ count: sql<number>`count(*)::int` })
    .from(news)
    .innerJoin(admin, and(eq(admin.id, id), gte(news.created_at, admin.created_at)))
    .leftJoin(news_read, and(eq(news_read.admin_id, id), eq(news_read.news_id, news.id)))
    .where(isNull(news_read.news_id))
  return row!.count
}

const banners = ({ tx }: Shop): Promise<HomeBanner[]> =>
  tx
    .select({
      id: home_banner.id,
      image: home_banner.image,
      type: home_banner.type,
      goods_id: home_banner.goods_id,
      shop_on: sql<0 | 1>`coalesce(${supply_goods.shop_on}, 0)`,
      open_ad: sql<0 | 1>`${home_banner.open_ad}`,
    })
    .from(home_banner)
    .leftJoin(supply_goods, eq(supply_goods.id, home_banner.goods_id))
    .orderBy(home_banner.sort, home_banner.id)

async function homeContent(shop: Shop) {
  const { list } = await noticeList(shop)
  return {
    new_list: { list: list.slice(0, 5) },
    banner_list: await banners(shop),
    two: await supplyCategories(shop),
    goods_list: await supplyGoods(shop, {}),
  }
}

async function bannerPage({ tx }: Shop, { id }: { id: Id }) {
  const [found] = await tx.select({ content: home_banner.content }).from(home_banner).where(eq(home_banner.id, id))
  return found ?? refuse(notFound)
}

const contactKey = 'app'
const serviceContact = async ({ tx }: Shop) => ({ app: await readSetting({ tx, store: 0 }, contactKey, { contact_customer: '', tel: '' }) })

/** His card: the name, the code that adds him as a friend, and his number for those who cannot scan it. */
function contactCard({ name, code, tel }: Record<'name' | 'code' | 'tel', string>) {
  const line = (y: number, size: number, text: string) =>
    `<text x="351" y="${y}" font-size="${size}" text-anchor="middle">${escapeHtml(text)}</text>`
  return svgAddress(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 702 760" fill="#25211d" font-family="PingFang SC,Noto Sans CJK SC,Microsoft YaHei,sans-serif">
<rect width="702" height="760" fill="#fff"/>${line(96, 40, name)}${line(700, 27, `微信号：${tel}`)}
${renderSVG(code).replace('<svg ', '<svg x="121" y="150" width="460" height="460" ')}</svg>`)
}

async function tutorials({ tx }: Shop, { type = '' }: { type?: string }): Promise<{ video: Tutorial[] }> {
  const { id, url, thumbnail, remarks, sort } = tutorial
  return {
    video: await tx
      .select({ id, url, thumbnail, remarks })
      .from(tutorial)
      .where(type ? eq(tutorial.type, type) : undefined)
      .orderBy(sort, id),
  }
}

export const publishNotice = act({
  who: '平台',
  what: '发布公告',
  fields: { title: '标题', content: '内容' },
  input: z.object({ title: text(100, 1), content: text(10_000, 1) }),
  run: async ({ tx, now }, notice) => void (await tx.insert(news).values({ ...notice, created_at: now() })),
})

export const setContact = act({
  who: '平台',
  what: '设置客服',
  fields: { name: '客服名称', code: '微信二维码的内容（链接）', tel: '微信号' },
  input: z.object({
    name: text(16, 1, '请输入客服名称'),
    code: text(500, 1, '请输入二维码的内容'),
    tel: text(40, 1, '请输入微信号'),
  }),
  run: ({ tx }, sent) => saveSetting({ tx, store: 0 }, contactKey, { contact_customer: contactCard(sent), tel: sent.tel }),
})

export default calls<NoticeCalls>({
  '/setting/app': { run: serviceContact },
  '/video': { input: z.object({ type: text(50) }), run: tutorials },
  '/news/index1': { run: homeContent },
  '/supplierIndex/bannerInfo': { input: z.object({ id }), run: bannerPage },
  '/news': { run: noticeList },
  '/news/info': { writes: true, anybody: 'it concerns the account itself', input: z.object({ id }), run: readNotice },
})
