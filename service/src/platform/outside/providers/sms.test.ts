import { createHash, createHmac } from 'node:crypto'
import { eq } from 'drizzle-orm'
import { beforeEach, expect, test } from 'vitest'
import { addCredit } from '../../../messaging/credit'
import { sendMessages } from '../../../messaging/outgoing'
import { mailing, outgoing, sms_signature } from '../../../messaging/schema'
import { runJobs } from '../../schedule'
import { testShop } from '../../testing'
import { judge } from '../desk'
import type { Message } from '../index'
import { followReviews } from '../reviews'
import { sandbox_review } from '../schema'
import { filledText } from '../texts'
import { providers } from './index'
import { standIn, type Asked } from './testing'

const secret = 'a secret'
const sha = (text: string) => createHash('sha256').update(text).digest('hex')

/** As the provider's documentation has it. */
function signed({ method, url, headers, body }: Asked): boolean {
  const [, names = '', signature] =
    /^ACS3-HMAC-SHA256 Credential=us,SignedHeaders=([^,]+),Signature=(\w+)$/.exec(headers.authorization ?? '') ?? []
  const query = [...url.searchParams]
    .map(
      ([key, value]) =>
        `${encodeURIComponent(key)}=${encodeURIComponent(value).replace(/[!'()*]/g, sign => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`)}`,
    )
    .sort()
    .join('&')
  const lines = names.split(';').map(name => `${name}:${String(headers[name]).trim()}\n`)
  const request = [method, url.pathname, query, lines.join(''), names, sha(body)].join('\n')
  return (
    signature ===
    createHmac('sha256', secret)
      .update(`ACS3-HMAC-SHA256\n${sha(request)}`)
      .digest('hex')
  )
}

const sent: Record<string, string>[] = []
let answer: object | undefined
let template = { TemplateStatus: '0', AuditInfo: {} }
const server = await standIn(asked => {
  if (!signed(asked)) return [400, { Code: 'SignatureDoesNotMatch', Message: secret }]
  const given = Object.fromEntries(asked.url.searchParams)
  const action = asked.headers['x-acs-action']
  if (action === 'GetSmsTemplate') return { Code: 'OK', ...template }
  if (action === 'QuerySendDetails') {
    const known = sent.filter(({ PhoneNumbers }) => PhoneNumbers === given.PhoneNumber).map(({ OutId }) => ({ OutId }))
    return { Code: 'OK', SmsSendDetailDTOs: { SmsSendDetailDTO: known } }
  }
  sent.push(given)
  return action === 'CreateSmsTemplate' ? { Code: 'OK', TemplateCode: 'SMS_9', ...answer } : answer
})
beforeEach(() => {
  answer = { Code: 'OK' }
  sent.length = 0
})

const shop = await testShop()
const { service } = shop
const settings = {
  SMS_SERVER: server,
  SMS_ACCESS_ID: 'us',
  SMS_ACCESS_SECRET: secret,
  SMS_TEMPLATES: '{"code_bind":"SMS_1","coupons":"SMS_2"}',
}
service.outside = providers(service.db, settings)

const code: Message = {
  kind: 'sms',
  to: '13900000001',
  ...filledText('code_bind', { code: '123456' }),
  reference: 'a',
}

test('one of our texts goes out under the number of its template', async () => {
  await service.outside.send(code)
  expect(sent).toMatchObject([{ PhoneNumbers: '13900000001', SignName: 'Velmora', TemplateCode: 'SMS_1', OutId: 'a' }])
  const values = { store: '悦己(*)', coupons: '2张 9.5折' }
  await service.outside.send({ ...code, ...filledText('coupons', values) })
  expect(JSON.parse(sent[1]!.TemplateParam!)).toEqual(values)
  await expect(service.outside.send({ ...code, ...filledText('birthday', { store: '', name: '' }) })).rejects.toThrow(
    'SMS_TEMPLATES 中的 birthday',
  )
})

test.each([
  [{ Code: 'isv.MOBILE_NUMBER_ILLEGAL' }, { reason: 'undeliverable' }],
  [{ Code: 'isv.BUSINESS_LIMIT_CONTROL' }, { message: 'Alibaba Cloud: isv.BUSINESS_LIMIT_CONTROL' }],
  [[403, { Code: 'Forbidden', Message: '13900000001' }], { message: 'Alibaba Cloud: Forbidden' }],
])('an answer of %j', async (reply, error) => {
  answer = reply
  await expect(service.outside.send(code)).rejects.toMatchObject(error)
})

test('whoever has no settings is told which, and a wrong key stands in no message', async () => {
  const send = (given: Record<string, string>) => providers(service.db, given).send(code)
  await expect(send({ SMS_ACCESS_ID: 'us' })).rejects.toThrow('短信未开通，服务缺少设置：SMS_ACCESS_SECRET、SMS_TEMPLATES')
  await expect(send({ ...settings, SMS_ACCESS_SECRET: 'wrong' })).rejects.toThrow(/^Alibaba Cloud: SignatureDoesNotMatch$/)
})

test('a message whose answer was lost arrives once', async () => {
  answer = undefined
  await expect(service.outside.send(code)).rejects.toThrow(/^Alibaba Cloud: \w+$/)
  answer = { Code: 'OK' }
  await service.outside.send({ ...code, tried: new Date() })
  expect(sent).toHaveLength(1)
  await service.outside.send({ ...code, reference: 'b', tried: new Date() })
  expect(sent).toHaveLength(2)
})

const papers = {
  company_name: '',
  no: '',
  name: '',
  id_number: '',
  mobile: '',
  content: '',
  image: '',
  id_card_front: '',
  id_card_back: '',
  id_card_hold: '',
}

test('what a store writes itself waits for its approval; refused, it costs nothing', async () => {
  await service.db.insert(sms_signature).values({ ...papers, store_id: shop.store, status: 2, signature: '悦己' })
  await shop.inside(inside => addCredit(inside, 10, '测试'))
  await shop.call('/users/post', { name: '安', mobile: '13900000001' })
  const credit = async () => (await shop.call('/store/info')).info.sms_number
  let time = Date.now()
  const minute = async () => {
    shop.setTime(new Date((time += 60_000)).toJSON())
    await runJobs(service, [followReviews, sendMessages])
  }
  const write = (content: string) => shop.call('/sms/batch/send', { type: 1, content, user_ids: '' })
  const batches = async () => (await shop.call('/sms/batch/history')).list

  await write('周年庆')
  answer = { Code: 'isv.BUSINESS_LIMIT_CONTROL' }
  await minute()
  answer = {}
  await minute()
  expect(sent.at(-1)).toMatchObject({ TemplateContent: '周年庆', TemplateType: '2', RelatedSignName: '悦己' })
  expect([await credit(), await batches()]).toMatchObject([9, [{ status: 0, number: 1, total_fee_count: 1 }]])
  // The provider alone decides on it.
  expect(await judge(service, eq(sandbox_review.kind, '短信群发'), { status: 'refused' })).toBeUndefined()
  template = { TemplateStatus: '1', AuditInfo: {} }
  answer = { Code: 'OK' }
  await minute()
  expect(sent.at(-1)).toMatchObject({ PhoneNumbers: '13900000001', TemplateCode: 'SMS_9', SignName: '悦己' })
  expect(await batches()).toMatchObject([{ status: 1 }])

  template = { TemplateStatus: '2', AuditInfo: { RejectInfo: '含有夸大用语' } }
  await write('全城最低价')
  answer = { Code: 'isv.TEMPLATE_ILLEGAL', Message: '模板内容不合法' }
  await write('中奖了')
  await minute()
  answer = {}
  await minute()
  expect(await batches()).toMatchObject([
    { status: 2, reason: '模板内容不合法', number: 0, total_fee_count: 0 },
    { status: 2, reason: '模板内容不合法' },
    { status: 1 },
  ])
  expect(await credit()).toBe(9)
  expect(
    await service.db.select().from(outgoing).innerJoin(mailing, eq(mailing.id, outgoing.mailing_id)).where(eq(mailing.status, 2)),
  ).toEqual([])
})
