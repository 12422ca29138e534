import { Capacitor } from '@capacitor/core'
import { expect, test, vi } from 'vitest'
import { readCredential, removeCredential, saveCredential } from './credentials'

// A plugin takes every name for one of its methods, as the real ones do.
vi.mock('@aparajita/capacitor-secure-storage', () => {
  const kept = new Map<string, string>()
  const methods: Record<string, (name: string, secret: string) => Promise<unknown>> = {
    get: async name => kept.get(name) ?? null,
    set: async (name, secret) => void kept.set(name, secret),
    remove: async name => kept.delete(name),
  }
  const call = (method: string) => methods[method] ?? (() => Promise.reject(new Error(`${method}() is not implemented`)))
  return { SecureStorage: new Proxy({}, { get: (_, method) => call(String(method)) }) }
})

vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(true)

test('a phone keeps a secret in its own storage', async () => {
  await saveCredential('passData', 'secret')
  expect(await readCredential('passData')).toBe('secret')
  await removeCredential('passData')
  expect(await readCredential('passData')).toBe('')
})
