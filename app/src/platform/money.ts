/** An amount as it is being typed: digits, and at most two decimals. */
export const typedMoney = (text: string) => /^\d{0,9}(\.\d{0,2})?/.exec(text.replace(/[^\d.]/g, ''))![0]

/** What stands of an amount that may not be more than there is. */
export function amountWithin(text: string, most: string | number): string {
  let amount = typedMoney(text)
  while (amount && Number(amount) > Number(most)) amount = amount.slice(0, -1)
  return amount
}

/** What a field holds after a keystroke; whatever is no amount is gone from it. */
export function typedIn(event: Event): string {
  const input = event.target as HTMLInputElement
  return (input.value = typedMoney(input.value))
}
