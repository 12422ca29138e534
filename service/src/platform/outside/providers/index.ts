// The real outside world. A provider is loaded once its settings are there; whatever has none refuses, and says what is missing.
import type { Database } from '../../database/database'
import { refuse } from '../../shop'
import { desk } from '../desk'
import type { Outside } from '../index'
import { payments } from './payments'

export type Settings = Record<string, string | undefined>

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
    made ??= load(settings as Record<Name, string>)
    // A file may be missing only now.
    return made.catch(error => {
      made = undefined
      throw error
    })
  }
}

export function providers(db: Database, settings: Settings): Outside {
  const none = (what: string) => provider(what, settings, ['-'], async () => undefined as never)
  const { numbers, ...paying } = payments(db, settings)
  const { merchants, ...deciding } = desk(db)
  return {
    ...deciding,
    ...paying,
    merchants: {
      ...merchants,
      numbers,
      // Nobody here knows the banks' own numbers: whoever opens the account looks them up.
      branches: async name => [{ zfxt_cyzqc: name, zfxt_hh: '待核实' }],
    },
    send: async () => none('消息')(),
    wechat: async () => none('微信授权')(),
  }
}
