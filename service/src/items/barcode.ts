import { randomInt } from 'node:crypto'
import { eq } from 'drizzle-orm'
import type { Shop } from '../platform/shop'
import { product } from './schema'

/** Twelve digits and their check digit. */
export function ean13(digits: string): string {
  const sum = [...digits].reduce((total, digit, i) => total + Number(digit) * (i % 2 ? 3 : 1), 0)
  return `${digits}${(10 - (sum % 10)) % 10}`
}

/** A number that no item bears yet, of the kind that shops may give out themselves. */
export async function newBarcode(shop: Shop): Promise<{ barcode: string }> {
  for (;;) {
    const barcode = ean13(`20${String(randomInt(10 ** 10)).padStart(10, '0')}`)
    if (!(await shop.tx.$count(product, eq(product.bar_code, barcode)))) return { barcode }
  }
}
