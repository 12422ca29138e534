// Short messages and the one loading indicator of the app.
import { closeToast, showToast } from 'vant'
import 'vant/es/toast/style/index'
import { ref } from 'vue'
import { onStackChange } from './stack'

/** Whether the user has done anything since the last message. */
let acted = false
export const userActs = () => void (acted = true)
for (const event of ['pointerdown', 'keydown']) addEventListener(event, userActs, { capture: true, passive: true })
// Whoever leaves a screen by himself has done with what it told him. A screen that goes by itself takes what was done along.
onStackChange(() => acted && closeToast())

/** A message that goes by itself. */
export function toast(message: string, ms = 2000) {
  acted = false
  if (message) showToast({ message, duration: ms, wordBreak: 'break-word' })
}

/** "您无此权限" */
export function Toast() {
  toast('您无此权限', 1000)
}

export const loading = ref<{ text: string; mask: boolean }>()

export function showLoading(text: string, mask = false) {
  loading.value = { text, mask }
}

export function hideLoading() {
  loading.value = undefined
}
