import { ref } from 'vue'

/** The picture riddle before an SMS: `getVerCodeTi` shows it, and `getVerCode` runs when it has been answered. */
export function captchaMixin(getVerCode: () => unknown) {
  const popup = ref(false)
  const captcha = ref('')
  const key = ref('')

  function getVerCodeTi() {
    popup.value = true
  }

  function isOk(answer: { captcha: string; key: string }) {
    captcha.value = answer.captcha
    key.value = answer.key
    popup.value = false
    void getVerCode()
  }

  return { popup, captcha, key, getVerCodeTi, isOk }
}
