// The real outside world. A provider is loaded once its settings are there; whatever has none refuses, and says what is missing.
import type { Database } from '../../database/database'
import { refuse } from '../../shop'
import { desk } from '../desk'
import type { Message, Outside } from '../index'
import { reviews } from './sms-texts'

type Settings = Record<string, string | undefined>

/**
 * A provider that needs these settings.
 *
 *   const mail = provider('邮件', settings, ['MAIL_SERVER', 'MAIL_FROM'], async found => (await import('./mail')).mail(found))
 *   await (await mail())(message)
 */
export function provider<Name extends string, Made>(
  what: string,
  settings: Settings,
  names: Name[],
  load: (found: Record<Name, string>) => Promise<Made>,
): () => Promise<Made> {
  const missing = names.filter(name => !settings[name])
  let made: Promise<Made> | undefined
  return async () => {
    if (missing.length) refuse(`${what}未开通，服务缺少设置：${missing.join('、')}`)
    return (made ??= load(settings as Record<Name, string>))
  }
}

/** Tests name stand-ins as `SMS_SERVER`, `JPUSH_SERVER` and `WECHAT_SERVER`. */
export function providers(db: Database, settings: Settings): Outside {
  const none = (what: string) => provider(what, settings, ['-'], async () => undefined as never)
  const payment = none('在线支付')
  const sms = provider('短信', settings, ['SMS_ACCESS_ID', 'SMS_ACCESS_SECRET', 'SMS_TEMPLATES'], async found =>
    (await import('./sms')).sms(found, settings.SMS_SERVER),
  )
  const signIn = provider('微信授权', settings, ['WECHAT_APP', 'WECHAT_APP_SECRET'], async found =>
    (await import('./wechat')).wechatSignIn(found, settings.WECHAT_SERVER),
  )
  const senders: Record<Message['kind'], () => Promise<(message: Message) => Promise<unknown>>> = {
    sms: async () => (await sms()).send,
    mail: provider('邮件', settings, ['MAIL_SERVER', 'MAIL_FROM'], async found => (await import('./mail')).mail(found)),
    push: provider('推送', settings, ['JPUSH_APP', 'JPUSH_SECRET'], async found =>
      (await import('./push')).push(found, settings.JPUSH_SERVER),
    ),
    wechat: provider('微信消息', settings, ['WECHAT_ACCOUNT', 'WECHAT_ACCOUNT_SECRET', 'WECHAT_TEMPLATES'], async found =>
      (await import('./wechat')).wechatMessages(found, settings.WECHAT_SERVER),
    ),
  }
  const { merchants } = desk(db)
  return {
    played: false,
    review: reviews(db, sms),
    // Nobody gives us the numbers that a store has with the wallets.
    merchants: { ...merchants, numbers: async () => ({ numbers: [], codes: [] }) },
    send: async message => void (await (await senders[message.kind]())(message)),
    payment: {
      charge: async () => payment(),
      order: async () => payment(),
      noticed: () => undefined,
      status: async () => payment(),
      giveBack: async () => payment(),
    },
    wechat: async code => (await signIn())(code),
  }
}
