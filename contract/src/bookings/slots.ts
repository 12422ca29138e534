// How a day is cut into the times at which customers may come. A slot is known by its label: "9:00-9:20".

interface Hours {
  /** "HH:mm" */
  work_start: string
  work_end: string
  /** In minutes. */
  interval: string | number
}

/** Minutes since midnight. */
export function minutesOf(clock: string): number {
  const [hours = 0, minutes = 0] = clock.split(':').map(Number)
  return hours * 60 + minutes
}

const clockOf = (minutes: number) => `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}`

export const slotLabel = (start: number, end: number) => `${clockOf(start)}-${clockOf(end)}`

/** The start as the label writes it, which is how bookings name their time. */
export const slotStart = (label: string) => label.split('-')[0]!

/** Start and end in minutes since midnight. */
export const slotSpan = (label: string) => label.split('-').map(minutesOf) as [number, number]

/** The slots from opening to closing; the last one may be shorter. */
export function getTime({ work_start, work_end, interval }: Hours): string[] {
  const step = Number(interval) > 0 ? Math.ceil(Number(interval)) : 20
  const end = minutesOf(work_end)
  const slots = []
  for (let start = minutesOf(work_start); start < end; start += step) slots.push(slotLabel(start, Math.min(start + step, end)))
  return slots
}

/** Whether it is too late to book what begins at `start`, less than so many minutes ahead. Both moments are in ms. */
export const isPast = (start: number, now: number, minutesAhead = 0) => start - minutesAhead * 60_000 < now
