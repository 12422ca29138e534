// Draws a component on a screen of its own, for tests.
import { createApp, h, type Component } from 'vue'
import { globalComponents } from '@/global'
import { provideScreen } from './screen'
import { open, relaunch, topScreen, type Params } from './stack'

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
