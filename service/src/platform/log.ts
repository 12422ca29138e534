import { hour, minute } from '@velmora/contract/time'
import { timeText } from './dates'

/** What has been said within the last minute, and how often it has come again since. */
const repeated = new Map<string, number>()

/** What has gone wrong within the last hour, the latest last. */
const recent = new Map<string, { times: number; last: number }>()

function say(text: string) {
  console.error(`${timeText(new Date())} ${text}`)
}

/**
 * Notes what went wrong and where, but not what was sent: that holds people's data. The same fault is said once a minute, and counted.
 * `everyday`: it is nobody's fault here, and nobody has to see to it.
 */
export function logError(where: string, error: unknown, everyday = false) {
  const { query = '', cause = error, stack = '' } = error as Error & { query?: string }
  const steps = stack.split('\n').filter(line => line.startsWith('    at '))
  const message = cause instanceof Error ? cause.message : cause
  const fault = `${where}: ${message}`
  // A hundred payments that fail alike are one fault.
  if (!everyday) remember(`${where.replace(/\S*\d\S*/g, '…')}: ${message}`)
  const before = repeated.get(fault)
  repeated.set(fault, (before ?? -1) + 1)
  if (before !== undefined) return
  say([fault, query, ...steps].filter(Boolean).join('\n'))
  setTimeout(() => {
    const times = repeated.get(fault)
    repeated.delete(fault)
    if (times) say(`${fault} (${times} more times)`)
  }, minute).unref()
}

function remember(fault: string) {
  const { times } = recent.get(fault) ?? { times: 0 }
  // What comes again moves to the end.
  recent.delete(fault)
  recent.set(fault, { times: times + 1, last: Date.now() })
  for (const [old, { last }] of recent) {
    if (last > Date.now() - hour) break
    recent.delete(old)
  }
}

/** The latest first, for whoever runs the service. */
export const recentFaults = () =>
  [...recent]
    .filter(([, { last }]) => last > Date.now() - hour)
    .reverse()
    .map(([fault, { times, last }]) => ({ fault, times, last: timeText(new Date(last)) }))
