// Both sides, reloading as their files change. The service says last where the app is and how to sign in.
import './install.mjs'
import { spawn } from 'node:child_process'
import { randomInt } from 'node:crypto'
import { endWithNpm } from './npm.mjs'

const { env } = process
const port = env.PORT || '8080'
env.SERVICE = `http://127.0.0.1:${port}`
const { createServer } = await import('vite')
const app = await createServer({ configFile: 'app/vite.config.ts', server: { host: env.HOST } })
await app.listen()
const { network, local } = app.resolvedUrls

const service = spawn(process.execPath, ['node_modules/tsx/dist/cli.mjs', 'watch', '--clear-screen=false', 'service/src/main.ts'], {
  stdio: ['ignore', 'inherit', 'inherit'],
  // Signals reach it through us alone, and once: a second one would kill it before its database has ended.
  detached: true,
  env: {
    ...env,
    PORT: port,
    ADDRESS: env.ADDRESS || (network[0] ?? local[0]),
    // The same after every reload.
    DEMO_PASSWORD: env.DEMO_PASSWORD || String(randomInt(100_000, 1_000_000)),
  },
})
service.on('exit', code => process.exit(code ?? 1))
let ending
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => (ending ??= service.kill()))
endWithNpm('dev')
