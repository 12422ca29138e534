// The name that a store's mass SMS bear. Carriers want papers for it, so others decide on it.
import { isMail } from '@velmora/contract/mail'
import {
  SmsSignatureStatus,
  type SmsSignature,
  type SmsSignatureCalls,
  type SmsSignatureForm,
  type SmsSignatureRow,
} from '@velmora/contract/messaging/signatures'
import type { Id } from '@velmora/contract/wire'
import { and, eq } from 'drizzle-orm'
import { z } from 'zod'
import { lockStore } from '../platform/chain'
import { timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { limit } from '../platform/http/limits'
import { id, maybe, text } from '../platform/input'
import type { Verdict } from '../platform/outside'
import { escapeHtml } from '../platform/outside/page'
import { decidedOutside } from '../platform/outside/reviews'
import { store } from '../platform/schema'
import { notFound, refuse, type Shop, type Steps } from '../platform/shop'
import { sms_signature } from './schema'

const { reviewing, approved, failed } = SmsSignatureStatus

async function papers({ tx }: Shop, id: Id) {
  const [found] = await tx.select().from(sms_signature).where(eq(sms_signature.id, id))
  const { company_name, no, name, id_number, mobile, content, report_phone, image, ...cards } = found ?? refuse(notFound)
  return {
    公司: company_name,
    统一社会信用代码: no,
    法人: name,
    法人身份证号: id_number,
    法人手机号: mobile,
    短信样例: content,
    短信中的号码: report_phone,
    营业执照: image,
    身份证人像面: cards.id_card_front,
    身份证国徽面: cards.id_card_back,
    手持身份证: cards.id_card_hold,
  }
}

/** Who reviews it says how it reads; else it is the store's name. */
const reviewSignature = decidedOutside('短信签名', decide, papers)

async function decide({ tx }: Shop, id: Id, { status, reason, granted }: Verdict) {
  const [{ nickname } = refuse(notFound)] = await tx
    .select({ nickname: store.nickname })
    .from(sms_signature)
    .innerJoin(store, eq(store.id, sms_signature.store_id))
    .where(eq(sms_signature.id, id))
  const decided = {
    approved: { status: approved, signature: granted || nickname, reason },
    refused: { status: failed, reason },
    waiting: { status: reviewing },
    unsigned: { status: reviewing },
  }
  await tx.update(sms_signature).set(decided[status]).where(eq(sms_signature.id, id))
}

export async function approvedSignature({ tx, store }: Shop): Promise<string | undefined> {
  const [found] = await tx
    .select({ signature: sms_signature.signature })
    .from(sms_signature)
    .where(and(eq(sms_signature.store_id, store), eq(sms_signature.status, approved)))
  return found?.signature
}

async function listSignatures({ tx, store }: Shop): Promise<SmsSignatureRow[]> {
  const rows = await tx.select().from(sms_signature).where(eq(sms_signature.store_id, store))
  return rows.map(({ id, status, company_name, name, signature, reason, created_at }) => ({
    id,
    status,
    company_name,
    name,
    signature,
    reason,
    created_at: timeText(created_at),
  }))
}

async function signature({ tx, store }: Shop, sent: { id: Id }): Promise<SmsSignature> {
  const [found] = await tx
    .select()
    .from(sms_signature)
    .where(and(eq(sms_signature.id, sent.id), eq(sms_signature.store_id, store)))
  const { store_id: _, created_at, ...row } = found ?? refuse(notFound)
  return { ...row, created_at: timeText(created_at) }
}

async function apply(shop: Shop, { id, ...form }: SmsSignatureForm): Promise<{ id: Id }> {
  const { tx, store, now } = shop
  // Two phones would both be the first to apply.
  await lockStore(tx, store)
  const [known] = await tx.select().from(sms_signature).where(eq(sms_signature.store_id, store))
  if (known?.id !== (id || undefined)) refuse(known ? '已申请过短信签名，请返回查看' : notFound)
  if (known?.status === approved) refuse('短信签名已通过审核，不能修改')
  const fields = { ...form, status: reviewing, reason: '', created_at: now() }
  const [saved] = known
    ? await tx.update(sms_signature).set(fields).where(eq(sms_signature.id, known.id)).returning({ id: sms_signature.id })
    : await tx
        .insert(sms_signature)
        .values({ ...fields, store_id: store })
        .returning({ id: sms_signature.id })
  const { company_name, no, name, content } = form
  await reviewSignature(shop, saved!.id, `${company_name}（${no}），法人${name}，样例：${content}`)
  return saved!
}

/** What the company signs and stamps for whoever runs the service. Word processors open it, too. */
const letter = (name: string, agent: string) => `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<title>短信签名授权书</title>
<style>body { font: 18px/2 serif; max-width: 700px; margin: 60px auto } h1 { font-size: 26px; text-align: center }</style>
<h1>短信签名授权书</h1>
<p>兹授权“${escapeHtml(agent)}”以本公司门店“${escapeHtml(name)}”的名义申请并使用短信签名，用于向本店会员发送服务通知与营销短信。</p>
<p>本公司承诺所发送的内容真实合法，并已取得接收人的同意，由此产生的责任由本公司承担。</p>
<p>公司全称：________________________________</p>
<p>统一社会信用代码：________________________</p>
<p>法定代表人（签字）：______________________</p>
<p>公司（盖章）：____________________________</p>
<p>日期：________年______月______日</p>
</html>
`

async function mailLetter(steps: Steps, { email }: { email: string }): Promise<null> {
  const { id, name } = await steps.transact(async ({ tx, store: storeId }) => {
    const [found] = await tx.select({ id: store.id, name: store.nickname }).from(store).where(eq(store.id, storeId))
    return found!
  })
  // It goes out in our name, to whomever they say.
  await limit(steps, `letters of ${id}`, 5, 60)
  await steps.outside.send({
    kind: 'mail',
    to: email,
    reference: steps.key ? `letter-${steps.key}` : undefined,
    text: `${name}的短信签名授权书，请打印、签字并盖章后拍照上传。`,
    attachment: { name: '短信签名授权书.html', content: Buffer.from(letter(name, steps.outside.signature)) },
  })
  return null
}

const needed = (message: string) => text(500, 1, message)
const right = 'messageSetting'

export default calls<SmsSignatureCalls>({
  '/sms/signature/list': { run: listSignatures },
  '/sms/signature/detail': { right, input: z.object({ id }), run: signature },
  '/sms/signature/form': {
    writes: true,
    right,
    input: z.object({
      id: maybe(id),
      company_name: needed('请输入公司名称'),
      no: needed('请输入营业执照'),
      name: needed('请输入法人名字'),
      id_number: needed('请输入法人身份证号'),
      mobile: needed('请输入手机号码'),
      content: needed('请输入短信内容'),
      report_phone: text(50),
      image: needed('请上传营业执照'),
      id_card_front: needed('请上传身份证人像面'),
      id_card_back: needed('请上传身份证国徽面'),
      id_card_hold: needed('请上传手持身份证'),
    }),
    run: apply,
  },
  '/sms/autograph/sendEmail': {
    writes: true,
    right,
    input: z.object({ email: z.string().max(200).refine(isMail, '您的邮箱号不符合要求') }),
    steps: mailLetter,
  },
})
