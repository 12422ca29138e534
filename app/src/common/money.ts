/** An amount as it is being typed: digits, and at most two decimals. */
export const typedMoney = (text: string) => /^\d{0,9}(\.\d{0,2})?/.exec(text.replace(/[^\d.]/g, ''))![0]

/** What a field holds after a keystroke; whatever is no amount is gone from it. */
export function typedIn(event: Event): string {
  const input = event.target as HTMLInputElement
  return (input.value = typedMoney(input.value))
}
