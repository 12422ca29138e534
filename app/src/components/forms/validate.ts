import type { FormInstance } from 'vant'
import { nextTick } from 'vue'

/** Whether all fields obey their rules; else the first mistake comes into view. */
export async function isFilled(form: FormInstance): Promise<boolean> {
  try {
    await form.validate()
    return true
  } catch {
    await nextTick()
    const mistake = (form.$el as HTMLElement).querySelector('.van-field__error-message')
    mistake?.scrollIntoView({ block: 'center', behavior: 'smooth' })
    return false
  }
}

/** What a field has to obey that may not stay empty. */
export const must = (message: string) => [{ required: true, message }]
