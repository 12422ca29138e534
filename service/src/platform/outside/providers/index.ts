// The real outside world. A provider is loaded once its settings are there; whatever has none refuses, and says what is missing.
import type { Database } from '../../database/database'
import { desk } from '../desk'
import type { Message, Outside } from '../index'
import { payments } from './payments'
import { provider, type Settings } from './provider'
import { reviews } from './sms-texts'

/** Tests name stand-ins as `SMS_SERVER`, `JPUSH_SERVER`, `WECHAT_SERVER`, `WECHAT_PAY_SERVER` and `ALIPAY_SERVER`. */
export function providers(db: Database, settings: Settings): Outside {
  const sms = provider('短信', settings, ['SMS_ACCESS_ID', 'SMS_ACCESS_SECRET', 'SMS_SIGNATURE', 'SMS_TEMPLATES'], async config =>
    (await import('./sms')).sms(config, settings.SMS_SERVER),
  )
  const signIn = provider('微信授权', settings, ['WECHAT_APP', 'WECHAT_APP_SECRET'], async config =>
    (await import('./wechat')).wechatSignIn(config, settings.WECHAT_SERVER),
  )
  const senders: Record<Message['kind'], () => Promise<(message: Message) => Promise<unknown>>> = {
    sms: async () => (await sms()).send,
    mail: provider('邮件', settings, ['MAIL_SERVER', 'MAIL_FROM'], async config => (await import('./mail')).mail(config)),
    push: provider('推送', settings, ['JPUSH_APP', 'JPUSH_SECRET'], async config =>
      (await import('./push')).push(config, settings.JPUSH_SERVER),
    ),
    wechat: provider('微信消息', settings, ['WECHAT_ACCOUNT', 'WECHAT_ACCOUNT_SECRET', 'WECHAT_TEMPLATES'], async config =>
      (await import('./wechat')).wechatMessages(config, settings.WECHAT_SERVER),
    ),
  }
  const { merchants } = desk(db)
  const { numbers, ...paying } = payments(db, settings)
  return {
    played: false,
    signature: settings.SMS_SIGNATURE ?? '',
    review: reviews(db, sms),
    merchants: {
      ...merchants,
      numbers,
      // Nobody here knows the banks' own numbers: whoever opens the account looks them up.
      branches: async name => [{ zfxt_cyzqc: name, zfxt_hh: '待核实' }],
    },
    send: async message => void (await (await senders[message.kind]())(message)),
    ...paying,
    wechat: async code => (await signIn())(code),
  }
}
