import { createHash, createHmac } from 'node:crypto'
import { eq } from 'drizzle-orm'
import { beforeEach, expect, test, vi } from 'vitest'
import { addCredit } from '../../../messaging/credit'
import { sendMessages } from '../../../messaging/outgoing'
import { mailing, outgoing, sms_signature } from '../../../messaging/schema'
import { runJobs } from '../../schedule'
import { testShop } from '../../testing'
import { judge } from '../desk'
import type { Message } from '../index'
import { followReviews } from '../reviews'
import { sandbox_review } from '../schema'
import { filledText, smsTexts } from '../texts'
import { providers } from './index'
import { standIn, type Asked } from './testing'

const secret = 'a secret'
const sha = (text: string) => createHash('sha256').update(text).digest('hex')

/** As the provider's documentation has it. */
function signed({ method, url, headers, body }: Asked, id = 'us', key = secret): boolean {
  const [, by, names = '', signature] =
    /^ACS3-HMAC-SHA256 Credential=(\w+),SignedHeaders=([^,]+),Signature=(\w+)$/.exec(headers.authorization ?? '') ?? []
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
    by === id &&
    signature ===
      createHmac('sha256', key)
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
  return action === 'CreateSmsTemplate' && !Array.isArray(answer) ? { Code: 'OK', TemplateCode: 'SMS_9', ...answer } : answer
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
  SMS_SIGNATURE: '悦家',
  SMS_TEMPLATES: '{"code_bind":"SMS_1","coupons":"SMS_2"}',
}
service.outside = providers(service.db, settings)

const code: Message = {
  kind: 'sms',
  to: '13900000001',
  ...filledText('code_bind', { code: '123456' }),
  reference: 'a',
}

test('the stand-in knows a signature as the provider does, by the example of its documentation', () => {
  const example = 'https://ecs.cn-shanghai.aliyuncs.com/?ImageId=win2019_1809_x64_dtc_zh-cn_40G_alibase_20230811.vhd&RegionId=cn-shanghai'
  const headers = {
    host: 'ecs.cn-shanghai.aliyuncs.com',
    'x-acs-action': 'RunInstances',
    'x-acs-content-sha256': 'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855',
    'x-acs-date': '2023-10-26T10:22:32Z',
    'x-acs-signature-nonce': '3156853299f313e23d1673dc12e1703d',
    'x-acs-version': '2014-05-26',
  }
  const signature = '06563a9e1b43f5dfe96b81484da74bceab24a1d853912eee15083a6f0f3283c0'
  const authorization = `ACS3-HMAC-SHA256 Credential=YourAccessKeyId,SignedHeaders=${Object.keys(headers).join(';')},Signature=${signature}`
  const asked = { method: 'POST', url: new URL(example), headers: { ...headers, authorization }, body: '' }
  const known = (key: string) => signed(asked, 'YourAccessKeyId', key)
  expect([known('YourAccessKeySecret'), known('another')]).toEqual([true, false])
})

test.each([
  ['❤️小美👩‍👧【VIP】 1号', '小美VIP 1号'],
  ['😀', '朋友'],
])('%s reaches a member as an SMS can say it', (store, said) =>
  expect(filledText('coupons', { store, coupons: '券' }).text).toBe(`${said}送您券，已放入您的账户，欢迎到店使用。拒收请回复R`),
)

test.each(Object.entries(smsTexts))('“%s” can be approved: each gap once, and words between two of them', (_, text) => {
  const [, ...between] = text.split(/{\w+}/).slice(0, -1)
  expect(between.filter(part => !/[\p{L}\d]/u.test(part))).toEqual([])
  const gaps = text.match(/{\w+}/g)!
  expect(new Set(gaps).size).toBe(gaps.length)
})

test('one of our texts goes out under the number of its template', async () => {
  await service.outside.send(code)
  expect(sent).toMatchObject([{ PhoneNumbers: '13900000001', SignName: '悦家', TemplateCode: 'SMS_1', OutId: 'a' }])
  const values = { store: '悦己(*)', coupons: '2张 9.5折' }
  await service.outside.send({ ...code, ...filledText('coupons', values) })
  expect(JSON.parse(sent[1]!.TemplateParam!)).toEqual(values)
  // A gap takes 35 characters.
  const long = filledText('coupons', { store: '悦己', coupons: '券'.repeat(33) + '𠮷𠮷' })
  await service.outside.send({ ...code, ...long })
  expect(JSON.parse(sent[2]!.TemplateParam!)).toEqual({ store: '悦己', coupons: `${'券'.repeat(33)}…` })
  expect(long.text).toContain(`${'券'.repeat(33)}…，`)
  await expect(service.outside.send({ ...code, ...filledText('birthday', { store: '', name: '', host: '' }) })).rejects.toThrow(
    'SMS_TEMPLATES 中的 birthday',
  )
})

test.each([
  [{ Code: 'isv.MOBILE_NUMBER_ILLEGAL' }, { reason: 'undeliverable' }],
  [{ Code: 'isv.SMS_CONTENT_ILLEGAL' }, { message: '短信含有不能发送的内容', reason: 'undeliverable' }],
  [{ Code: 'isv.BUSINESS_LIMIT_CONTROL' }, { message: '该手机号短时间内收到的短信过多，请稍后再试', reason: undefined }],
  [{ Code: 'isv.OUT_OF_SERVICE' }, { message: 'Alibaba Cloud: isv.OUT_OF_SERVICE' }],
  [[403, { Code: 'Forbidden', Message: '13900000001' }], { message: 'Alibaba Cloud: Forbidden' }],
])('an answer of %j', async (reply, error) => {
  answer = reply
  await expect(service.outside.send(code)).rejects.toMatchObject(error)
})

test('whoever has no settings is told which, and a wrong key stands in no message', async () => {
  const send = (given: Record<string, string>) => providers(service.db, given).send(code)
  await expect(send({ SMS_ACCESS_ID: 'us' })).rejects.toThrow('短信未开通，服务缺少设置：SMS_ACCESS_SECRET、SMS_SIGNATURE、SMS_TEMPLATES')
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

  await write('周年庆 s.cn/a')
  // Whoever runs the service reads that in the log, and can mend it.
  const log = vi.spyOn(console, 'error').mockReturnValue()
  for (const waits of [{ Code: 'isp.RAM_PERMISSION_DENY' }, [403, { Code: 'NoPermission' }], { Code: 'isv.TEMPLATE_OVER_LIMIT' }]) {
    answer = waits
    await minute()
  }
  expect((await shop.sandbox<{ list: object[] }>('reviews')).list).toMatchObject([{ kind: '短信群发', status: 'new' }])
  log.mockRestore()
  answer = {}
  await minute()
  expect(sent.at(-1)).toMatchObject({ TemplateContent: '周年庆 s.cn/a 拒收请回复R', TemplateType: '2', RelatedSignName: '悦己' })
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
