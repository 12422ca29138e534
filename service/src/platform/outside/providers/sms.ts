// SMS by way of Alibaba Cloud, which sends approved texts only.
import { createRequire } from 'node:module'
import { hour } from '@velmora/contract/time'
import { z } from 'zod'
import { refuse } from '../../shop'
import type { Message, SmsTerms, Verdict } from '../index'
import { withOptOut } from '../texts'
import { parseSettings } from './provider'

// What an import makes of it depends on who loads it.
const api = createRequire(import.meta.url)('@alicloud/dysmsapi20170525') as typeof import('@alicloud/dysmsapi20170525')

/** Refusals of the message itself: it will never get there. */
const undeliverable: [RegExp, string][] = [
  [/MOBILE_NUMBER_ILLEGAL|NUMBER_NOT_SUPPORTED/, '该手机号无法接收短信'],
  [/PARAMS_ILLEGAL|PARAM_LENGTH|PARAM_NOT_SUPPORT|BLACK_KEY|CONTENT_ILLEGAL/, '短信含有不能发送的内容'],
]
/** So many in a minute, an hour and a day go to one number. */
const tooOften = 'isv.BUSINESS_LIMIT_CONTROL'
/** Refusals of a text. All others are about the account: whoever runs the service can mend that. */
const badText = /^isv\.(?!.*(LIMIT|ACCOUNT|AMOUNT|PRODUCT|SERVICE|SYSTEM|IP_RANGE))/

/** By its own calendar. */
const dateOf = (time: Date) => new Date(time.getTime() + 8 * hour).toISOString().slice(0, 10).replaceAll('-', '')

interface Answer {
  code?: string
  message?: string
}

export function sms(
  config: Record<'SMS_ACCESS_ID' | 'SMS_ACCESS_SECRET' | 'SMS_SIGNATURE' | 'SMS_TEMPLATES', string>,
  server = 'https://dysmsapi.aliyuncs.com',
) {
  const templates = z.record(z.string(), z.string()).parse(parseSettings('SMS_TEMPLATES', config.SMS_TEMPLATES))
  const { protocol, host } = new URL(server)
  const client = new api.default({
    accessKeyId: config.SMS_ACCESS_ID,
    accessKeySecret: config.SMS_ACCESS_SECRET,
    endpoint: host,
    protocol: protocol.slice(0, -1),
    connectTimeout: 5000,
    readTimeout: 10_000,
  } as ConstructorParameters<typeof api.default>[0])

  /** Answers refusals, too. Other errors may hold the message, so that only their names go on. */
  async function ask<Body extends Answer>(call: Promise<{ body?: Body }>): Promise<Body> {
    try {
      return (await call).body!
    } catch (error) {
      const { code, data, name } = error as Error & { code?: string; data?: { Message?: string } }
      if (!data) throw new Error(`Alibaba Cloud: ${code ?? name}`)
      return { code, message: data.Message } as Body
    }
  }
  const fault = ({ code }: Answer) => new Error(`Alibaba Cloud: ${code}`)

  /** Whether a message whose answer was lost is on its way after all. */
  async function wentOut(to: string, reference: string, tried: Date): Promise<boolean> {
    const query = { phoneNumber: to, sendDate: dateOf(tried), currentPage: 1, pageSize: 50 }
    const answer = await ask(client.querySendDetails(new api.QuerySendDetailsRequest(query)))
    if (answer.code !== 'OK') throw fault(answer)
    return !!answer.smsSendDetailDTOs?.smsSendDetailDTO?.some(({ outId }) => outId === reference)
  }

  return {
    async send({ to, signature = config.SMS_SIGNATURE, template, approved, reference, tried }: Message) {
      if (tried && reference && (await wentOut(to, reference, tried))) return
      const name = template?.name ?? ''
      const request = new api.SendSmsRequest({
        phoneNumbers: to,
        signName: signature,
        outId: reference,
        templateCode: approved ?? templates[name] ?? refuse(`短信未开通，服务缺少设置：SMS_TEMPLATES 中的 ${name}`),
        templateParam: template && JSON.stringify(template.values),
      })
      const answer = await ask(client.sendSms(request))
      const refusal = undeliverable.find(([codes]) => codes.test(answer.code!))
      if (refusal) refuse(refusal[1], { reason: 'undeliverable' })
      if (answer.code === tooOften) refuse('该手机号短时间内收到的短信过多，请稍后再试')
      if (answer.code !== 'OK') throw fault(answer)
    },

    /** Hands in a text that stores want to send; answers the number that it has from then on. */
    async handIn(reference: string, text: string, { signature, promotes, remark }: SmsTerms): Promise<string> {
      const request = new api.CreateSmsTemplateRequest({
        templateName: reference,
        templateContent: promotes ? withOptOut(text) : text,
        templateType: promotes ? 2 : 1,
        relatedSignName: signature,
        remark,
      })
      const answer = await ask(client.createSmsTemplate(request))
      if (answer.code === 'OK') return answer.templateCode!
      if (!badText.test(answer.code!)) throw fault(answer)
      return refuse(answer.message || answer.code!)
    },

    async verdict(number: string): Promise<Pick<Verdict, 'status' | 'reason'>> {
      const answer = await ask(client.getSmsTemplate(new api.GetSmsTemplateRequest({ templateCode: number })))
      if (answer.code !== 'OK') throw fault(answer)
      const status = ({ 0: 'waiting', 1: 'approved' } as const)[Number(answer.templateStatus)] ?? 'refused'
      return { status, reason: answer.auditInfo?.rejectInfo ?? '' }
    },
  }
}
