import { readFileSync } from 'node:fs'

/** The process that started this one, and the one above it where the system tells. */
function parents() {
  try {
    return `${process.ppid} ${
      readFileSync(`/proc/${process.ppid}/stat`, 'utf8')
        .replace(/.*\) \S /, '')
        .split(' ')[0]
    }`
  } catch {
    return String(process.ppid)
  }
}

/** A signal to npm ends npm and its shell, but does not reach what they started: that follows them. */
export function endWithNpm(script) {
  if (process.env.npm_lifecycle_event !== script) return
  const before = parents()
  setInterval(() => parents() === before || process.kill(process.pid, 'SIGTERM'), 300).unref()
}
