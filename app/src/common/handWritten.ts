import type { HandWritten } from '@velmora/contract/cars/orders'

/** What was written by hand on the order of a car, beside its items. */
export const handWritten = (custom = ''): HandWritten[] => JSON.parse(custom || '[]') as HandWritten[]
