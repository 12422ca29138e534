// Draws a component on a screen of its own, for tests.
import { createApp, h, type Component } from 'vue'
import { provideScreen } from './screen'
import { relaunch, topScreen } from './stack'

export function show(component: Component, props: Record<string, unknown> = {}) {
  relaunch('/pages/login/login')
  let instance: unknown
  const app = createApp({ setup: () => (provideScreen(topScreen()!), () => h(component, { ...props, ref: (made: unknown) => (instance = made) })) })
  const element = document.createElement('div')
  document.body.append(element)
  app.mount(element)
  return {
    element,
    get instance() {
      return instance as Record<string, (...sent: unknown[]) => unknown>
    },
    text: () => element.textContent!.replace(/\s+/g, ' ').trim(),
    /** The control that says this. */
    tap: (text: string) => [...element.querySelectorAll<HTMLElement>('button, [role=radio], [role=button]')].find(control => control.textContent!.includes(text))!.click(),
    close: () => (app.unmount(), element.remove()),
  }
}
