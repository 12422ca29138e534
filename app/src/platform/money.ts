/** What stands of an amount that may not be more than there is. */
export function amountWithin(text: string, most: string | number): string {
  let amount = text
  while (amount && Number(amount) > Number(most)) amount = amount.slice(0, -1)
  return amount
}
