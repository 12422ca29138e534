/** The month that is to be paid: the one before, in January the first of the year. */
export function CurentTime(now = new Date()): string {
  return `${now.getFullYear()}-${String(now.getMonth() || 1).padStart(2, '0')}`
}
