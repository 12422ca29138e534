// Finds Chromium for the tests, and installs one where there is none.
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

async function installed() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  for (const dir of (process.env.PATH ?? '').split(delimiter)) {
    for (const name of names) if (existsSync(join(dir, name))) return join(dir, name)
  }
  const { chromium } = await import('playwright-core')
  return existsSync(chromium.executablePath()) ? chromium.executablePath() : undefined
}

const run = (command, ...args) =>
  spawnSync(command, args, { stdio: ['ignore', 2, 2], env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }).status === 0

/** The browser's path. Debian's package needs root; elsewhere Playwright brings its own. */
export async function browser() {
  const found = await installed()
  if (found) return found
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    run('apt-get', 'update', '-q')
    run('apt-get', 'install', '-yq', '--no-install-recommends', 'chromium', 'fonts-noto-cjk')
  }
  if (!(await installed())) run(process.execPath, 'node_modules/playwright-core/cli.js', 'install', 'chromium')
  const now = await installed()
  if (!now) throw new Error('The tests need Chromium: install it, or name it in CHROMIUM.')
  return now
}
