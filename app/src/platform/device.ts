import { App } from '@capacitor/app'
import { Capacitor } from '@capacitor/core'
import { Clipboard } from '@capacitor/clipboard'

export interface AppProperties {
  name: string
  version: string
  versionCode: number
}

/** Of this build, and of a browser, where nothing is installed. */
const built: AppProperties = { name: 'Velmora', version: '4.2.60', versionCode: 4260 }

export async function appProperties(): Promise<AppProperties> {
  if (!Capacitor.isNativePlatform()) return built
  const { name, version, build } = await App.getInfo()
  return { name, version, versionCode: Number(build) }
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
