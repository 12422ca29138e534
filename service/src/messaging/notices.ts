// Notices to members' WeChat: approved texts only, and few of them.
import { NoticeTemplateStatus, type NoticeCalls, type NoticeTemplate } from '@velmora/contract/messaging/notices'
import type { Id } from '@velmora/contract/wire'
import { and, eq, gte } from 'drizzle-orm'
import { z } from 'zod'
import { lockStore } from '../platform/chain'
import { pageOf } from '../platform/database/lists'
import { ownRows, saveRow } from '../platform/database/rows'
import { timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { id, maybe, page, text } from '../platform/input'
import { decidedOutside } from '../platform/outside/reviews'
import { filledText } from '../platform/outside/texts'
import { refuse, type Shop } from '../platform/shop'
import { chosenMembers, mail, mailingsOf, recipients } from './mailings'
import { mailing, notice_template } from './schema'

const { reviewing, approved, refused } = NoticeTemplateStatus
const mostOfMonth = 6

const reviewNotice = decidedOutside('通知模板', async ({ tx }, id, { status, reason }) => {
  const decided = { approved, refused, waiting: reviewing, unsigned: reviewing }[status]
  await tx.update(notice_template).set({ status: decided, reason }).where(eq(notice_template.id, id))
})

function asRecord({ id, title, remark, status, reason }: typeof notice_template.$inferSelect): NoticeTemplate {
  const texts = { [reviewing]: '审核中', [approved]: '审核通过', [refused]: '审核失败' }
  return { id, title, remark, status, status_text: texts[status] + (status === refused && reason ? `：${reason}` : '') }
}

async function saveTemplate(shop: Shop, { id, ...form }: { id?: Id; title: string; remark: string }): Promise<{ id: Id }> {
  const saved = await saveRow(shop, notice_template, id, { ...form, status: reviewing, reason: '' })
  await reviewNotice(shop, saved, `${form.title}：${form.remark}`)
  return { id: saved }
}

async function sendNotice(shop: Shop, { template_id, type, ids }: { template_id: Id; type: 'all' | ''; ids: string }): Promise<null> {
  const { tx, store, now } = shop
  const users_ids = type ? [] : chosenMembers(ids)
  if (!type && !users_ids.length) refuse('请选择会员')
  const [template] = await tx
    .select()
    .from(notice_template)
    .where(and(ownRows(shop, notice_template), eq(notice_template.id, template_id)))
  if (template?.status !== approved) refuse('请选择审核已通过的模版')
  // Two phones would both send the last one.
  await lockStore(tx, store)
  const month = new Date(now().getFullYear(), now().getMonth(), 1)
  const sent = await tx.$count(mailing, and(eq(mailing.store_id, store), eq(mailing.kind, 'wechat'), gte(mailing.created_at, month)))
  if (sent >= mostOfMonth) refuse(`每月限发送${mostOfMonth}次通知`)
  const { title, remark: content } = template
  const { template: filledTemplate } = filledText('notice', { title, content })
  const number = await mail(shop, { kind: 'wechat', type: type ? 1 : 2, users_ids, title, content, template: filledTemplate })
  if (!number) refuse(type ? '还没有会员关注公众号，无法接收通知' : '所选会员均未关注公众号，无法接收通知')
  return null
}

const right = 'Micronotification'

export default calls<NoticeCalls>({
  '/store/tpl_msg/list': {
    input: z.object(page),
    async run(shop, page) {
      const { list, ...paging } = await pageOf(shop, notice_template, ownRows(shop, notice_template), page)
      return { ...paging, list: list.map(asRecord) }
    },
  },
  '/store/tpl_msg/add': {
    writes: true,
    right,
    input: z.object({ id: maybe(id), title: text(20, 1, '请输入通知标题'), remark: text(1000, 1, '请输入通知内容') }),
    run: saveTemplate,
  },
  '/store/tpl_msg/log': {
    right,
    input: z.object(page),
    async run(shop, page) {
      const { list, ...paging } = await mailingsOf(shop, 'wechat', page)
      return {
        ...paging,
        list: list.map(({ id, title, content, number, users_ids, admin, created_at }) => ({
          id,
          title,
          remark: content,
          number,
          user_ids: users_ids.join(),
          admin,
          created_at: timeText(created_at),
        })),
      }
    },
  },
  '/store/tpl_msg/detail': {
    right,
    input: z.object({ ...page, log_id: id }),
    async run(shop, { log_id, ...page }) {
      const { list, ...paging } = await recipients(shop, { id: log_id, ...page })
      return { ...paging, users: list.map(({ id, name, mobile }) => ({ id, name, mobile })) }
    },
  },
  '/store/tpl_msg/send': {
    writes: true,
    right,
    input: z.object({ template_id: id, type: z.enum(['all', '']).default(''), ids: z.string().default('') }),
    run: sendNotice,
  },
})
