// Test files run in one process after another: none may find the phone's memory, the clock, the calls or the network as the one before has left them.
import { afterAll, vi } from 'vitest'

afterAll(() => {
  window.dispatchEvent(new Event('tested'))
  localStorage.clear()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})
