import { ref } from 'vue'
import { useBusy } from '@/platform/screen'

/**
 * The picture riddle before an SMS: `getVerCodeTi` shows it, and `getVerCode` runs when it has been answered.
 * It says whether the answer was wrong: then the box stays, with another riddle.
 */
export function captchaMixin(getVerCode: () => Promise<boolean>) {
  const popup = ref(false)
  const captcha = ref('')
  const key = ref('')
  const riddle = ref(0)
  const { once } = useBusy()

  function getVerCodeTi() {
    popup.value = true
  }

  const isOk = once(async (answer: { captcha: string; key: string }) => {
    captcha.value = answer.captcha
    key.value = answer.key
    if (await getVerCode()) riddle.value++
    else popup.value = false
  })

  return { popup, captcha, key, riddle, getVerCodeTi, isOk }
}
