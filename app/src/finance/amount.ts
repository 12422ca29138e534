/** What of a typed amount stands: two decimals, and no more than there is. */
export function amountWithin(text: string, most: string | number): string {
  let [amount = ''] = /^\d*(\.\d{0,2})?/.exec(text) ?? []
  while (amount && Number(amount) > Number(most)) amount = amount.slice(0, -1)
  return amount
}
