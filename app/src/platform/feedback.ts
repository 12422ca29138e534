// Short messages and the one loading indicator of the app.
import { showToast } from 'vant'
import 'vant/es/toast/style/index'
import { ref } from 'vue'

/** A message that goes by itself. */
export function toast(message: string, ms = 2000) {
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
