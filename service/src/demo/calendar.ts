// The days of the demo shop's books: two months, up to this very moment.
import type { SignedIn } from '../platform/shop'

/** So many days before today, as many minutes after midnight. */
export const daysAgo = (now: Date, days: number, minutes = 0) =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() - days, 0, minutes)

/** Last month lies within it, however long that was. */
export const demoDays = 62
/** What members had by then is their opening balance. */
export const firstDay = (now: Date) => daysAgo(now, demoDays, 9 * 60)

/** The shop as it stands at another moment. */
export const atTime = (shop: SignedIn, time: Date): SignedIn => ({ ...shop, now: () => time })
