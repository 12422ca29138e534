// Short messages and the one loading indicator of the app.
import { closeToast, showToast } from 'vant'
import 'vant/es/toast/style/index'
import { reactive, ref } from 'vue'
import { markField } from './marked'
import { onStackChange } from './stack'

/** Whether the user has done anything since the last message. */
let acted = false
export const userActs = () => void (acted = true)
for (const event of ['pointerdown', 'keydown']) addEventListener(event, userActs, { capture: true, passive: true })
// A message goes when the user leaves the screen. When the screen closes by itself, the message stays.
onStackChange(() => acted && closeToast())

/** What stands at the foot of the screen that is seen. */
const feet = () => [...document.querySelectorAll<HTMLElement>('.foot, .collect, .tab-bar, .van-popup--bottom:not([class*="-leave-"])')]

let lastMessage = ''
/** Closes the message: the control's own timer would not start again for the same one. */
let closing: ReturnType<typeof setTimeout> | undefined

/** Whether the screen itself says why something did not come. */
const screenSays = (message: string) =>
  [...document.querySelectorAll<HTMLElement>('.failed')].some(one => one.offsetHeight && one.textContent.includes(message))

/** A message that goes by itself, a long one later. It stands above the bar at the foot, and the field that it speaks of is marked. */
export function toast(message: string, ms?: number) {
  acted = false
  if (!message || screenSays(message)) return
  lastMessage = message
  const foot = Math.min(Math.max(0, ...feet().map(bar => bar.offsetHeight)), innerHeight * 0.6)
  document.documentElement.style.setProperty('--foot', `${foot}px`)
  // What has been done is seen without being read.
  const done = /成功[!！]?$/.test(message) ? { icon: 'success', className: 'done' } : {}
  showToast({ message, duration: 0, wordBreak: 'break-word', position: 'bottom', ...done })
  clearTimeout(closing)
  closing = setTimeout(closeToast, ms ?? Math.max(2000, message.length * 150))
  markField(message)
}

/** Closes a message that the screen itself shows by now. */
export function closeMessage(message: string) {
  if (lastMessage === message) closeToast()
}

/** "您无此权限" */
export function Toast() {
  toast('您无此权限', 1000)
}

/** Running actions, and calls without a reply: while there are both, a moving line shows it. */
export const pending = reactive({ actions: new Set<object>(), calls: 0 })

export const loading = ref<{ text: string; mask: boolean }>()

export function showLoading(text: string, mask = false) {
  loading.value = { text, mask }
}

export function hideLoading() {
  loading.value = undefined
}
