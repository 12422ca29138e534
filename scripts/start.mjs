import './install.mjs'
import { readFileSync } from 'node:fs'

const { buildApp } = await import('./build.mjs')
process.env.APP_DIR = await buildApp()
const { register } = await import('tsx/esm/api')
register()
await import('../service/src/main.ts')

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

// A signal to npm ends npm and its shell, but does not reach the service: it follows them.
if (process.env.npm_lifecycle_event === 'start') {
  const before = parents()
  setInterval(() => parents() === before || process.kill(process.pid, 'SIGTERM'), 300).unref()
}
