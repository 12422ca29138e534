// What people may expect of every field that holds a figure, and all that corrects one: what its model gets is right.
import { isIPhone } from './phone/iphone'

/** Numbers of phones, cards and codes are none: their keypad is `tel`, `text` or the phone's own. */
export const isFigure = (field: EventTarget | null): field is HTMLInputElement =>
  field instanceof HTMLInputElement && field.type !== 'password' && (/^(decimal|numeric)$/.test(field.inputMode) || isSigned(field))

/** Whether it may fall below zero. */
const isSigned = (field: Element) => !!field.closest('[data-signed]')

const decimalsOf = (field: HTMLInputElement) =>
  Number(field.closest<HTMLElement>('[data-decimals]')?.dataset.decimals ?? (field.inputMode === 'numeric' ? 0 : 2))

/** An iPhone's keypads for figures have no minus: only that of letters does. */
function giveMinus({ target }: Event) {
  if (!(target instanceof HTMLInputElement) || !isSigned(target)) return
  if (target.inputMode === 'numeric') target.dataset.decimals = '0'
  target.inputMode = 'text'
}

/** What a Chinese keyboard writes for the point of an amount. */
const chinese = /[。．]/g

/**
 * What stands of a text: nine digits, and where the keypad is not that of whole numbers two decimals, or as many as `data-decimals` says.
 * A minus stands where `data-signed` is.
 */
function figureOf(text: string, field: HTMLInputElement): string {
  const sign = /^[-－—]/.test(text) && isSigned(field) ? '-' : ''
  const decimals = decimalsOf(field)
  const [digits = '', ...rest] = text
    .replace(chinese, '.')
    .replace(/[^\d.]/g, '')
    .split('.')
  const whole = sign + digits.slice(0, 9)
  if (!rest.length) return whole
  return decimals ? `${whole}.${rest.join('').slice(0, decimals)}` : whole || '0'
}

const isComposing = (event: Event) => (event as InputEvent).isComposing

/** The field before this key, and what earlier ones have done since it was entered. */
const before = {
  text: '',
  /** The cursor, unless something is selected. */
  at: null as number | null,
  /** A point has ended its whole number: what follows must not make 15 of 1.5. */
  ended: false,
  /** Something was deleted: a 0 may be what is left of a 10. */
  cut: false,
}

/** Entered by this tap, whose end would put the cursor into the figure. */
let entered: EventTarget | null = null

function remember(event: Event) {
  const { target } = event
  entered = null
  if (!isFigure(target) || isComposing(event)) return
  before.text = target.value
  before.at = target.selectionStart === target.selectionEnd ? target.selectionStart : null
}

/** Digits typed beside a lone 0 take its place, on either side of it. */
function withoutZero(text: string, at: number): [text: string, at: number] {
  const replaces = /^0(?!\d)/.test(before.text) && /^\d\d/.test(text)
  if (replaces && before.at === 1) return [text.slice(1), at - 1]
  if (replaces && before.at === 0 && !before.cut) return [text.slice(0, at) + text.slice(at + 1), at]
  return [text, at]
}

function mendFigure(event: Event) {
  const { target } = event
  if (!isFigure(target)) return
  // A keyboard that is corrected meanwhile writes all of it once more.
  if (isComposing(event)) return event.stopPropagation()
  const { value } = target
  let [text, at] = [value, target.selectionStart!]
  if (before.ended && before.at !== null && value.length > before.text.length) [text, at] = [before.text, before.at]
  else if (value !== before.text) {
    ;[text, at] = withoutZero(value, at)
    before.ended = !decimalsOf(target) && /[.。．]/.test(value)
    before.cut = value.length < before.text.length
  }
  // Half a metre is typed as ".5": a field that drops a lone point made 5 of it. Where the 1 of a 1.5 was deleted, its digit comes next.
  if (/^[.。．]/.test(text) && at > 0) [text, at] = [`0${text}`, at + 1]
  // Fields repeat the event once it is composed.
  before.text = figureOf(text, target)
  if (before.text === value) return
  target.value = before.text
  // The cursor stays behind what stood before it.
  const place = figureOf(text.slice(0, at), target).length
  target.setSelectionRange(place, place)
}

/** What a keyboard has composed is typed all at once. */
const endComposing = ({ target }: Event) => isFigure(target) && target.dispatchEvent(new Event('input'))

/** What is typed replaces the figure that stood there. A second tap puts the cursor into it. */
function selectFigure({ type, target }: Event) {
  // What the field before says once it is left may have moved this one from under the finger.
  const field = type === 'click' ? entered : target
  entered = type === 'focusin' ? target : null
  if (entered) before.ended = before.cut = false
  if (!isFigure(field) || field.readOnly || field !== document.activeElement) return
  field.select()
  const { value } = field
  // WebKit drops the selection once the tap is over. Whoever types meanwhile goes on.
  if (type === 'click') setTimeout(() => field.value === value && field.select())
}

/** "完成" on the keyboard sends the form, which a field otherwise forbids in a plain one. One that searches has its own use for it. */
function sendForm(press: KeyboardEvent) {
  if (press.key === 'Enter' && press.target instanceof HTMLInputElement && press.target.form && press.target.type !== 'search')
    press.stopPropagation()
}

export function helpTyping() {
  // Before the keypad opens, and for whoever comes from the field before.
  if (isIPhone()) for (const event of ['pointerdown', 'focusin']) addEventListener(event, giveMinus, true)
  addEventListener('beforeinput', remember, true)
  addEventListener('compositionstart', remember, true)
  addEventListener('compositionend', endComposing, true)
  // Before the field itself hears of it.
  addEventListener('input', mendFigure, true)
  addEventListener('keypress', sendForm, true)
  addEventListener('focusin', selectFigure)
  addEventListener('click', selectFigure, true)
}
