import { minute } from '@velmora/contract/time'
import { timeText } from './dates'

/** What has been said within the last minute, and how often it has come again since. */
const repeated = new Map<string, number>()

function say(text: string) {
  console.error(`${timeText(new Date())} ${text}`)
}

/** Notes what went wrong and where, but not what was sent: that holds people's data. The same fault is said once a minute, and counted. */
export function logError(where: string, error: unknown) {
  const { query = '', cause = error, stack = '' } = error as Error & { query?: string }
  const steps = stack.split('\n').filter(line => line.startsWith('    at '))
  const fault = `${where}: ${cause instanceof Error ? cause.message : cause}`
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
