// Whether a newer app is to be had. A look that fails says nothing.
import { Capacitor } from '@capacitor/core'
import { EditionApi } from '@/api/catalogue'
import { confirmed } from '@/platform/dialogs'
import { storage } from '@/platform/storage'
import { appProperties, openMarket, quitApp } from '../platform/phone/device'

export const checkUpdate = () => (Capacitor.isNativePlatform() ? checkPhone() : checkBrowser())

/** A page that stays open for weeks runs an old build, whose parts the service may no longer have. */
async function checkBrowser() {
  const ownScript = document.querySelector('script[type="module"][src]')?.getAttribute('src')
  const reply = await fetch('/', { cache: 'no-cache' }).catch(() => undefined)
  if (!ownScript || !reply?.ok || (await reply.text()).includes(ownScript)) return
  if (await confirmed('新版本已就绪，刷新后即可使用', '发现新版本', '立即刷新')) location.reload()
}

async function checkPhone() {
  const reply = await EditionApi.edition()
  if (!reply || reply.data.code !== 0) return
  const { version, version_code } = reply.data.data
  const { versionCode } = await appProperties()
  // Each version is offered once, and again when somebody signs in with the old one.
  const offered = storage.get('orignVersion') === version_code && !storage.get('popupUpdate')
  storage.set('curVersion', versionCode)
  storage.set('orignVersion', version_code)
  if (version_code <= versionCode || offered) return
  storage.set('popupUpdate', 0)
  if (await confirmed(`新版本 ${version} 已发布，建议立即更新`, '发现新版本', '立即更新')) await openMarket()
}

/** Gets the newer app: a browser has it after a reload. */
export async function updateNow() {
  if (!Capacitor.isNativePlatform()) return location.reload()
  await openMarket()
  await quitApp()
}
