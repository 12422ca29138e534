// What people may expect of every field that holds a figure. Numbers of phones, cards and codes are none: their keypad is `tel`, `text` or the phone's own.
const isFigure = (field: EventTarget | null): field is HTMLInputElement =>
  field instanceof HTMLInputElement && (field.inputMode === 'decimal' || field.inputMode === 'numeric')

const chinese = /[。．]/g

/**
 * A Chinese keyboard writes "。" for the point of an amount, and 1。5 must not become 15. Amounts and counts have two decimals:
 * a third is refused here, not by the service. Where a place on the map is typed, `data-decimals` says how many there are.
 */
function mendFigure({ target }: Event) {
  if (!isFigure(target)) return
  const decimals = Number(target.closest<HTMLElement>('[data-decimals]')?.dataset.decimals ?? 2)
  const [whole = '', ...rest] = target.value.replace(chinese, '.').split('.')
  const mended = rest.length ? `${whole}.${rest.join('').slice(0, decimals)}` : whole
  if (mended === target.value) return
  const at = target.selectionStart
  target.value = mended
  // A field of the browser's own for numbers keeps no place.
  if (at !== null) target.setSelectionRange(at, at)
}

/** Entered by this tap, whose end would put the cursor into the figure. */
let entered: EventTarget | null = null

/** What is typed replaces the figure that stood there. A second tap puts the cursor into it. */
function selectFigure({ type, target }: Event) {
  if (type === 'click' && target !== entered) return
  entered = type === 'focusin' ? target : null
  if (isFigure(target) && !target.readOnly) target.select()
}

/** "完成" on the keyboard sends the form, which a field otherwise forbids in a plain one. One that searches has its own use for it. */
function sendForm(press: KeyboardEvent) {
  if (press.key === 'Enter' && press.target instanceof HTMLInputElement && press.target.form && press.target.type !== 'search')
    press.stopPropagation()
}

export function helpTyping() {
  // Before the field itself hears of it.
  addEventListener('input', mendFigure, true)
  addEventListener('keypress', sendForm, true)
  addEventListener('focusin', selectFigure)
  addEventListener('click', selectFigure, true)
}
