import { readConfig } from './platform/config'
import { startService, type Running } from './service'

// Else a log that cannot be written, as on a full disk, ends the service: shops go on selling without it.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

/** One line that says what to do, and no more. */
function fail(error: unknown): never {
  const { cause = error } = error as Error
  const { code, message, errors } = cause as NodeJS.ErrnoException & AggregateError
  const reason = (message || String(errors?.[0]?.message ?? code ?? cause)).split('\n')[0]
  console.error(
    code === 'EADDRINUSE'
      ? `Port ${process.env.PORT || 8080} is taken: stop what uses it, or set PORT.`
      : `The service cannot start: ${reason}`,
  )
  process.exit(1)
}

let running: Running | undefined
try {
  running = await startService(readConfig(), fail)
} catch (error) {
  fail(error)
}

console.log(`Velmora is ready: ${running.url}`)
if (running.sandbox) console.log(`SMS codes and payments: ${running.sandbox}`)
if (running.desk) console.log(`What stores ask for is decided at ${running.desk.url}, which opens with the key in ${running.desk.keyFile}`)
if (running.demo) console.log(`Sign in as ${running.demo.account}, password ${running.demo.password}`)

let stopping = false
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.on(signal, async () => {
    if (stopping) return
    stopping = true
    await running.stop()
    process.exit(0)
  })
}
