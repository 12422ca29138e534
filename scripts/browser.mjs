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

/** What the browser looks for in vain. Only on Linux are libraries the system's; on Windows asking would open a window. */
function missingLibrary(path) {
  if (process.platform !== 'linux') return undefined
  const { stderr } = spawnSync(path, ['--version'], { encoding: 'utf8' })
  return /loading shared libraries: (\S+):/.exec(stderr)?.[1]
}

function refuse(reason) {
  console.error(reason)
  process.exit(1)
}

/** The browser's path. Debian's package needs root; elsewhere Playwright brings its own, without the system's libraries. */
export async function browser() {
  let path = await installed()
  if (!path && process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    run('apt-get', 'update', '-q')
    run('apt-get', 'install', '-yq', '--no-install-recommends', 'chromium', 'fonts-noto-cjk')
    path = await installed()
  }
  if (!path) {
    run(process.execPath, 'node_modules/playwright-core/cli.js', 'install', 'chromium')
    path = await installed()
  }
  if (!path) refuse('The tests need Chromium: install it, or name it in CHROMIUM.')
  const library = missingLibrary(path)
  if (library) refuse(`Chromium lacks ${library} and maybe more; on Debian and Ubuntu: sudo npx playwright-core install-deps chromium`)
  return path
}
