// Texts that a store has approved before it sends them.
import {
  SmsTemplateStatus,
  SmsTemplateType,
  type SmsTemplate,
  type SmsTemplateCalls,
  type SmsTemplateForm,
} from '@velmora/contract/messaging/templates'
import type { Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, eq } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../platform/database/lists'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { code, id, maybe, page, text, typed } from '../platform/input'
import { decidedOutside } from '../platform/outside/reviews'
import { notFound, refuse, type Shop } from '../platform/shop'
import { sms_template } from './schema'
import { approvedSignature } from './signatures'

const { waiting, reviewing, approved, failed } = SmsTemplateStatus

const reviewTemplate = decidedOutside('短信模板', async ({ tx }, id, { status, reason, granted }) => {
  const decided = {
    approved: { status: approved, reason, temp_code: granted || `SMS_${id}` },
    refused: { status: failed, reason },
    waiting: { status: reviewing },
    unsigned: { status: reviewing },
  }
  await tx.update(sms_template).set(decided[status]).where(eq(sms_template.id, id))
})

const asRecord = ({ store_id, deleted_at, created_at, ...template }: typeof sms_template.$inferSelect): SmsTemplate => ({
  ...template,
  created_at: timeText(created_at),
})

async function listTemplates(shop: Shop, { status, ...page }: PageQuery & { status?: SmsTemplateStatus }): Promise<PagedList<SmsTemplate>> {
  const condition = and(ownRows(shop, sms_template), status === undefined ? undefined : eq(sms_template.status, status))
  const { list, ...paging } = await pageOf(shop, sms_template, condition, page)
  return { ...paging, list: list.map(asRecord) }
}

async function readTemplate(shop: Shop, id: Id) {
  const [found] = await shop.tx
    .select()
    .from(sms_template)
    .where(and(ownRows(shop, sms_template), eq(sms_template.id, id)))
  return found ?? refuse(notFound)
}

async function handIn(shop: Shop, { id, ...form }: SmsTemplateForm): Promise<{ id: Id }> {
  if (id && (await readTemplate(shop, id)).status !== failed) refuse('只有审核失败的模板可以重新提交')
  const saved = await saveRow(shop, sms_template, id || undefined, { ...form, status: waiting, reason: '', created_at: shop.now() })
  const signature = (await approvedSignature(shop)) ?? shop.outside.signature
  await reviewTemplate(shop, saved, form.content, { signature, promotes: form.type === SmsTemplateType.promotion, remark: form.remark })
  return { id: saved }
}

const right = 'messageSetting'

export default calls<SmsTemplateCalls>({
  '/sms/temp': {
    // All of them, unless a page is asked for.
    input: z.object({ ...page, limit: z.preprocess(limit => limit || 1000, page.limit), status: maybe(code(SmsTemplateStatus)) }),
    run: listTemplates,
  },
  '/sms/temp/info': { input: z.object({ id }), run: async (shop, { id }) => ({ info: asRecord(await readTemplate(shop, id)) }) },
  '/sms/temp/post': {
    writes: true,
    right,
    input: z.object({
      id: maybe(id),
      type: code(SmsTemplateType),
      name: text(50, 1, '请输入模板名称'),
      content: typed(1000, 1, '请输入模板内容'),
      remark: text(500, 1, '请输入申请说明'),
    }),
    run: handIn,
  },
  '/sms/temp/del': { writes: true, right, input: z.object({ id }), run: (shop, { id }) => deleteRow(shop, sms_template, id) },
})
