// Test files run in one process after another: none may find the phone's memory, the clock, the calls or the network as the one before has left them.
import { closeDialog } from 'vant'
import { afterAll, vi } from 'vitest'

const { waitFor } = vi
// The first screen of its kind may take that long to be read on a busy machine.
vi.waitFor = (callback, options = 10_000) => waitFor(callback, options)

// Without a layout all have a place, also the pop-ups that other files have closed.
const { getClientRects } = Element.prototype
Element.prototype.getClientRects = function () {
  return this.closest('[style*="display: none"]') ? ([] as unknown as DOMRectList) : getClientRects.call(this)
}

afterAll(() => {
  vi.waitFor = waitFor
  Element.prototype.getClientRects = getClientRects
  window.dispatchEvent(new Event('tested'))
  // A question that nobody answered.
  closeDialog()
  localStorage.clear()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})
