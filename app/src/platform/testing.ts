// Draws on the page, for tests.
import { vi } from 'vitest'
import { createApp, h, type Component } from 'vue'
import { globalComponents } from '@/global'
import { provideScreen } from './screen'
import { open, relaunch, topScreen, type Params } from './stack'

/** Puts elements on the page until the file's tests are done. Whoever wrote over the page would take the app's messages from the next file. */
export function put(html: string) {
  const element = document.createElement('div')
  element.innerHTML = html
  document.body.append(element)
  window.addEventListener('tested', () => element.remove(), { once: true })
  return element
}

/** Has the page listen as the running app does, until the file's tests are done. */
export function listening(help: () => void) {
  const added = vi.spyOn(globalThis, 'addEventListener')
  help()
  const listeners = added.mock.calls
  added.mockRestore()
  window.addEventListener('tested', () => listeners.forEach(listener => removeEventListener(...listener)), { once: true })
}

/** With `beneath`, the screen lies above one that has this state record. */
export function show(component: Component, props: Record<string, unknown> = {}, beneath?: object, query: Params = {}) {
  relaunch('/pages/login/login', query)
  if (beneath) {
    topScreen()!.state = beneath
    open('/pages/login/login', query)
  }
  let instance: unknown
  const app = createApp({
    setup: () => (provideScreen(topScreen()!), () => h(component, { ...props, ref: (made: unknown) => (instance = made) })),
  })
  for (const [name, global] of Object.entries(globalComponents)) app.component(name, global)
  const element = document.createElement('div')
  document.body.append(element)
  app.mount(element)
  const close = () => {
    window.removeEventListener('tested', close)
    app.unmount()
    element.remove()
  }
  // Its timers would run on in the next test file.
  window.addEventListener('tested', close)
  return {
    element,
    get instance() {
      return instance as Record<string, (...sent: unknown[]) => unknown>
    },
    text: () => element.textContent!.replace(/\s+/g, ' ').trim(),
    /** Taps the control that says this, or else the first that says more. */
    tap(text: string) {
      const controls = [...element.querySelectorAll<HTMLElement>('button, [role=radio], [role=button]')]
      const control =
        controls.find(control => control.textContent!.trim() === text) ?? controls.find(control => control.textContent!.includes(text))
      control!.click()
    },
    close,
  }
}
