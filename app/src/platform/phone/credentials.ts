// Secrets that survive a restart: in the phone's protected storage, in a browser encrypted with a key that no script can read.
import { Capacitor } from '@capacitor/core'

// The whole module: a promise cannot hold a plugin itself, since it takes every name, "then" too, for a call to the phone.
const phone = () => import('@aparajita/capacitor-secure-storage')

function database<T>(run: (keys: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open('credentials', 1)
    opening.onupgradeneeded = () => opening.result.createObjectStore('entries')
    opening.onerror = () => reject(opening.error)
    opening.onsuccess = () => {
      const request = run(opening.result.transaction('entries', 'readwrite').objectStore('entries'))
      request.onsuccess = () => resolve(request.result)
      request.onerror = () => reject(request.error)
      request.transaction!.oncomplete = () => opening.result.close()
    }
  })
}

async function browserKey(): Promise<CryptoKey> {
  const kept = await database<CryptoKey | undefined>(entries => entries.get('key'))
  if (kept) return kept
  const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])
  await database(entries => entries.put(made, 'key'))
  return made
}

/** Without HTTPS a browser has no encryption: then nothing is kept. */
const canKeep = () => Capacitor.isNativePlatform() || !!globalThis.crypto?.subtle

/** What cannot be kept is typed again; it must not stop anybody from signing in. */
export async function saveCredential(name: string, secret: string) {
  if (canKeep()) await save(name, secret).catch(() => {})
}

async function save(name: string, secret: string) {
  if (Capacitor.isNativePlatform()) return (await phone()).SecureStorage.set(name, secret)
  const iv = crypto.getRandomValues(new Uint8Array(12))
  const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, await browserKey(), new TextEncoder().encode(secret))
  await database(entries => entries.put({ iv, sealed }, name))
}

/** The secret, or the empty text. */
export async function readCredential(name: string): Promise<string> {
  try {
    if (!canKeep()) return ''
    if (Capacitor.isNativePlatform()) return String((await (await phone()).SecureStorage.get(name)) ?? '')
    const kept = await database<{ iv: Uint8Array<ArrayBuffer>; sealed: ArrayBuffer } | undefined>(entries => entries.get(name))
    if (!kept) return ''
    return new TextDecoder().decode(await crypto.subtle.decrypt({ name: 'AES-GCM', iv: kept.iv }, await browserKey(), kept.sealed))
  } catch {
    return ''
  }
}

export async function removeCredential(name: string) {
  if (canKeep()) await remove(name).catch(() => {})
}

async function remove(name: string) {
  if (Capacitor.isNativePlatform()) await (await phone()).SecureStorage.remove(name)
  else await database(entries => entries.delete(name))
}
