// Questions that code asks without a place in a template.
import { setDialogDefaultOptions, showConfirmDialog, showDialog, type DialogOptions } from 'vant'
import 'vant/es/dialog/style/index'
import { h } from 'vue'

// The back button answers them: closed by the history, they would leave whoever waits without an answer.
setDialogDefaultOptions({ closeOnPopstate: false })

/** Whether a question is about something that will be gone. The button that does it is red then. */
export const isDestructive = (question: string) => /删除|作废|注销|清空|清除|退单/.test(question)

/** Whether a title is a warning, which stands in red. */
export const isGrave = (title: string) => title.includes('警告')

/** Whether the user agreed; the answer repeats the question's own word. */
export function confirmed(
  message: string,
  title = '提示',
  confirmButtonText = message.includes('确定') ? '确定' : '确认',
  grave = isGrave(title),
  cancelButtonText = '取消',
): Promise<boolean> {
  const className = { loses: isDestructive(message), grave }
  return showConfirmDialog({ title, message, confirmButtonText, cancelButtonText, className }).then(
    () => true,
    () => false,
  )
}

/** Says what the user must not miss. */
export const showMessage = (message: string, options?: DialogOptions) => showDialog({ message, ...options })

/** Asks for a line; nothing when the user gave up. */
function ask(title: string, placeholder: string, figure = false): Promise<string | undefined> {
  let text = ''
  // The dialog is used again: each question has an empty line of its own.
  const key = Symbol()
  const input = () =>
    h('input', {
      key,
      class: 'box',
      placeholder,
      inputmode: figure ? 'decimal' : undefined,
      // The dialog takes the focus for itself when it opens.
      onVnodeMounted: ({ el }) => requestAnimationFrame(() => (el as HTMLElement).focus()),
      onInput: (event: Event) => (text = (event.target as HTMLInputElement).value),
      // Scanners that stand for a keyboard end a code with Enter.
      onKeyup: (event: KeyboardEvent) =>
        event.key === 'Enter' &&
        (event.target as HTMLElement).closest('.van-dialog')?.querySelector<HTMLElement>('.van-dialog__confirm')?.click(),
    })
  return showDialog({ title, message: input, showCancelButton: true }).then(
    () => text,
    () => undefined,
  )
}

/** A line of text; empty when the user gave up. */
export const askText = async (title: string, placeholder: string) => (await ask(title, placeholder)) ?? ''

/** A figure as it was typed, empty for none; nothing when the user gave up. */
export const askFigure = (title: string, placeholder = '0') => ask(title, placeholder, true)
