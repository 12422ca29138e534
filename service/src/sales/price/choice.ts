// What a customer wants of coupons and offers, as phones say it.
import type { Choice } from '@velmora/contract/sales/bill'
import { z } from 'zod'
import { lines } from '../../platform/input'
import type { Want } from '../types'

export const sentChoice = z.union([z.string(), z.number(), lines(z.union([z.string(), z.number()])), z.null()]).optional()

const meansNone = (part: string | number) => part === 'xxxx' || Number(part) === 9_999_999_999

/** `otherwise`: what an empty choice means: the best in a quote, none in a settlement. */
export function readChoice(sent: (Choice | undefined)[], otherwise: 'best' | 'none'): Want {
  const parts = sent.flatMap(choice => (Array.isArray(choice) ? choice : String(choice ?? '').split(',')))
  const ids = parts
    .filter(part => !meansNone(part))
    .map(Number)
    .filter(id => Number.isSafeInteger(id) && id > 0)
  return ids.length ? ids : parts.some(meansNone) ? 'none' : otherwise
}
