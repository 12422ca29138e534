/** An amount as it is being typed: digits, and at most two decimals. */
export const typedMoney = (text: string) => /^\d{0,9}(\.\d{0,2})?/.exec(text.replace(/[^\d.]/g, ''))![0]
