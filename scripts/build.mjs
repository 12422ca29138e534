// Builds the app into a folder named after its sources, so that a running service keeps the one it serves.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { alone } from './alone.mjs'

const sources = ['app/src', 'app/public', 'app/index.html', 'app/vite.config.ts', 'contract/src', 'package-lock.json']

function* filesOf(path) {
  if (!statSync(path).isDirectory()) return yield path
  for (const name of readdirSync(path).sort()) yield* filesOf(join(path, name))
}

export async function buildApp() {
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith('VITE_'))
  const hash = createHash('sha256').update(settings.sort().join('\n'))
  for (const source of sources) for (const file of filesOf(source)) hash.update(file).update(readFileSync(file))
  const dir = join('app/dist', hash.digest('hex').slice(0, 16))
  if (!existsSync(dir)) await alone(() => existsSync(dir) || build(dir))
  return dir
}

function build(dir) {
  // Whole or not at all.
  const part = 'app/dist/part'
  // In a process of its own: the service that starts next would keep half a gigabyte.
  const options = ['--config', 'app/vite.config.ts', '--logLevel', 'error', '--outDir', join(process.cwd(), part), '--emptyOutDir']
  const { status } = spawnSync(process.execPath, ['node_modules/vite/bin/vite.js', 'build', ...options], { stdio: ['ignore', 2, 2] })
  if (status !== 0) process.exit(1)
  renameSync(part, dir)
  const yesterday = Date.now() - 86_400_000
  for (const name of readdirSync('app/dist')) {
    const old = join('app/dist', name)
    if (old !== dir && statSync(old).mtimeMs < yesterday) rmSync(old, { recursive: true, force: true })
  }
}
