import { MassSmsStatus, type MassSendType, type MassSmsCalls } from '@velmora/contract/messaging/batches'
import { z } from 'zod'
import { timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { code, id, page, typed } from '../platform/input'
import { refuse, type Shop } from '../platform/shop'
import { chosenMembers, mail, mailingsOf, recipients } from './mailings'
import { approvedSignature } from './signatures'

async function sendBatch(
  shop: Shop,
  { type, content, user_ids }: { type: MassSendType; content: string; user_ids: string },
): Promise<null> {
  const signature = (await approvedSignature(shop)) ?? refuse('请先申请短信签名，审核通过后再发送')
  const users_ids = type === 2 ? chosenMembers(user_ids) : []
  if (type === 2 && !users_ids.length) refuse('请选择会员')
  const number = await mail(shop, { kind: 'sms', type, users_ids, content, signature, status: MassSmsStatus.reviewing }, '短信群发')
  if (number === 'short') refuse('您的短信包剩余不足，请购买后重试')
  if (!number) refuse('没有可以接收短信的会员，请先完善手机号')
  return null
}

const form = z.object({
  type: code({ all: 1, chosen: 2 }),
  // As it was typed: the phone has counted it so.
  content: typed(2000, 1, '请输入模板内容'),
  autograph: z.string().optional(),
  user_ids: z.string().default(''),
})

const right = ['sendMessage' as const, 'messageSetting' as const]

export default calls<MassSmsCalls>({
  '/sms/batch/send': { writes: true, right, input: form, run: sendBatch },
  '/sms/batch/history': {
    right,
    input: z.object(page),
    async run(shop, page) {
      const { list, ...paging } = await mailingsOf(shop, 'sms', page)
      return {
        ...paging,
        list: list.map(({ id, content, number, pieces, status, reason, admin, created_at }) => ({
          id,
          content,
          number,
          total_fee_count: pieces,
          status,
          reason,
          admin,
          created_at: timeText(created_at),
        })),
      }
    },
  },
  '/sms/batch/detail': {
    right,
    input: z.object({ ...page, id }),
    async run(shop, sent) {
      const { list, ...paging } = await recipients(shop, sent)
      return { ...paging, logs: list.map(({ id, name, to }) => ({ id, user: { name }, phone: to })) }
    },
  },
})
