import { afterAll, expect, test, vi } from 'vitest'

vi.mock('@capacitor/core', () => ({ Capacitor: { isNativePlatform: () => true } }))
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

// Test files share their modules; this one sees a phone, the others a browser.
vi.resetModules()
afterAll(() => void vi.resetModules())

test('a phone keeps a secret in its own storage', async () => {
  const { readCredential, removeCredential, saveCredential } = await import('./credentials')
  await saveCredential('passData', 'secret')
  expect(await readCredential('passData')).toBe('secret')
  await removeCredential('passData')
  expect(await readCredential('passData')).toBe('')
})
