import { refuse } from '../../shop'

export type Settings = Record<string, string | undefined>

/**
 * A provider that needs these settings.
 *
 *   const mail = provider('邮件', settings, ['MAIL_SERVER', 'MAIL_FROM'], async config => (await import('./mail')).mail(config))
 *   await (await mail())(message)
 */
export function provider<Name extends string, Made>(
  what: string,
  settings: Settings,
  names: Name[],
  load: (config: Record<Name, string>) => Promise<Made>,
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

/** `name`: of the setting or file that holds it. */
export function parseSettings(name: string, text: string): Settings {
  try {
    return JSON.parse(text)
  } catch {
    // The parser's own words would hold a piece of it.
    throw new Error(`${name} is not JSON`)
  }
}
