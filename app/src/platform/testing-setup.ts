// Test files run in one process after another: none may find the clock, the calls or the network as the one before has left them.
import { afterAll, vi } from 'vitest'
import type { App } from 'vue'

afterAll(() => {
  // A screen that still waits would lead the next test's away.
  for (const element of document.querySelectorAll<Element & { __vue_app__?: App }>('.shown')) element.__vue_app__?.unmount()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})
