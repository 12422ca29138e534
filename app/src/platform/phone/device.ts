import { App } from '@capacitor/app'
import { AppLauncher } from '@capacitor/app-launcher'
import { Clipboard } from '@capacitor/clipboard'
import { Capacitor } from '@capacitor/core'
import { edition } from '@velmora/contract/edition'
import { confirmed } from '@/platform/dialogs'

export interface AppProperties {
  name: string
  version: string
  versionCode: number
}

export async function appProperties(): Promise<AppProperties> {
  const name = Capacitor.isNativePlatform() ? (await App.getInfo()).name : 'Velmora'
  return { name, version: edition.version, versionCode: edition.version_code }
}

/** Where a phone gets a newer app. */
export async function openMarket() {
  const { id } = await App.getInfo()
  openWeb(Capacitor.getPlatform() === 'ios' ? import.meta.env.VITE_APP_STORE : `market://details?id=${id}`)
}

export async function quitApp() {
  if (Capacitor.isNativePlatform()) await App.exitApp()
  else window.close()
}

/** Empties what the app keeps to be faster. */
export async function clearCache() {
  for (const name of (await globalThis.caches?.keys()) ?? []) await caches.delete(name)
}

export const copy = (text: string) => Clipboard.write({ string: text })

export function dial(number: string) {
  location.href = `tel:${number}`
}

export function openWeb(address: string) {
  window.open(address, '_blank', 'noopener')
}

/** Leaves for WeChat, or offers to get it. A browser stays where it is. */
export async function openWeChat() {
  if (!Capacitor.isNativePlatform() || (await AppLauncher.openUrl({ url: 'weixin://' })).completed) return
  if (await confirmed('您还没有安装微信，是否前往应用市场下载？', '提示', '确认')) openWeb('https://weixin.qq.com/')
}
