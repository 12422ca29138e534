// The service as people start it: a process of its own, with its own database, that may be killed at any moment.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, openSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, expect, test, vi } from 'vitest'

const dataDir = mkdtempSync(join(tmpdir(), 'velmora-start-'))
const running = new Set<ChildProcess>()

async function freePort(): Promise<number> {
  const probe = createServer().listen(0, '127.0.0.1')
  await once(probe, 'listening')
  const { port } = probe.address() as { port: number }
  probe.close()
  return port
}

function run(env: Record<string, string>, log: 'pipe' | number) {
  const child = spawn(process.execPath, ['--import', 'tsx', 'service/src/main.ts'], {
    env: { ...process.env, DATA_DIR: dataDir, DEMO_PASSWORD: 'secret', ...env },
    stdio: ['ignore', log, log],
  })
  running.add(child)
  return child
}

/** Answers once the service is ready or has ended. */
async function start(env: Record<string, string>) {
  const child = run(env, 'pipe')
  let output = ''
  const ended = once(child, 'exit').then(([code]) => code as number)
  const ready = new Promise<undefined>(resolve => {
    for (const stream of [child.stdout!, child.stderr!]) {
      stream.on('data', text => {
        output += text
        if (output.includes('password')) resolve(undefined)
      })
    }
  })
  const code = await Promise.race([ready, ended])
  return { child, code, ended, output: () => output.trim() }
}

afterAll(async () => {
  for (const child of running) {
    if (child.exitCode !== null || child.signalCode) continue
    child.kill('SIGTERM')
    await once(child, 'exit')
  }
  rmSync(dataDir, { recursive: true, force: true })
})

test('nothing confirmed is lost by a kill, and a second service leaves the first one alone', { timeout: 180_000 }, async () => {
  const port = await freePort()
  const call = async (path: string, body: object, headers = {}): Promise<any> =>
    (
      await fetch(`http://127.0.0.1:${port}/api${path}`, {
        method: 'POST',
        body: JSON.stringify(body),
        headers: { 'Content-Type': 'application/json', ...headers },
      })
    ).json()
  const first = await start({ PORT: String(port) })
  expect(first.code).toBeUndefined()
  const { data } = await call('/login/password', { account: 'demo', password: 'secret' })

  const second = await start({ PORT: String(await freePort()) })
  expect(second.code).toBe(1)
  expect(second.output()).toMatch(
    new RegExp(`^The service cannot start: another service uses this data folder \\(pid ${first.child.pid}, .*\\)$`),
  )
  const samePort = await start({ PORT: String(port) })
  expect([samePort.code, samePort.output()]).toEqual([1, `Port ${port} is taken: stop what uses it, or set PORT.`])

  first.child.kill('SIGKILL')
  await first.ended
  // Nor does it take a log that can be written, which a full disk has not.
  const again = run({ PORT: String(port) }, openSync(fileURLToPath(import.meta.url), 'r'))
  const menu = () => call('/menu/tree', {}, { ApiToken: data.token })
  await vi.waitFor(async () => expect(await menu()).toMatchObject({ code: 0 }), { timeout: 60_000, interval: 100 })

  again.kill('SIGTERM')
  expect(await once(again, 'exit')).toEqual([0, null])
})

test.each([
  ['postgres://nobody@127.0.0.1:1/none', /^The service cannot start: .*ECONNREFUSED.*$/],
  ['shop', /^The service cannot start: DATABASE_URL must be an address, such as .*$/],
])('a database that cannot be reached is said in one line: %s', { timeout: 30_000 }, async (DATABASE_URL, said) => {
  const { code, output } = await start({ PORT: String(await freePort()), DATABASE_URL })
  expect(code).toBe(1)
  expect(output()).toMatch(said)
})
