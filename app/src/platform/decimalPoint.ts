const chinese = /[。．]/g

/** A Chinese keyboard writes "。" for the point of an amount, and 1。5 must not become 15. */
export function mendDecimalPoints() {
  // Before the field itself hears of it.
  addEventListener(
    'input',
    ({ target }) => {
      if (!(target instanceof HTMLInputElement) || target.inputMode !== 'decimal' || target.value.search(chinese) < 0) return
      const at = target.selectionStart
      target.value = target.value.replace(chinese, '.')
      target.setSelectionRange(at, at)
    },
    true,
  )
}
