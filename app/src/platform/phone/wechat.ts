import { Capacitor } from '@capacitor/core'
import { askText } from '../dialogs'
import { toast } from '../feedback'
import { openWeChat } from './device'

/**
 * Has the user agree in WeChat that the shop may know his account; the answer is the code that says so, empty when he did not.
 * With the sandbox there is no WeChat: whoever is typed in has agreed.
 */
export async function authoriseWechat(typed: boolean): Promise<string> {
  if (typed) return (await askText('微信授权', '请输入微信号')).trim()
  if (!Capacitor.isNativePlatform()) return noCode('请在手机应用中绑定微信')
  const { CapacitorWechat } = await import('@capgo/capacitor-wechat')
  if (!(await CapacitorWechat.isInstalled()).installed) {
    await openWeChat()
    return ''
  }
  return CapacitorWechat.auth({ scope: 'snsapi_userinfo' }).then(
    ({ code }) => code,
    () => noCode('微信授权未完成'),
  )
}

function noCode(why: string) {
  toast(why)
  return ''
}
