// Brings the packages up to date with the lock file. Works with nothing but Node.js.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { alone } from './alone.mjs'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))

// On an older one npm leaves out packages without a word, and what lacks them says something else.
const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || major === 21 || minor < { 20: 19, 22: 12 }[major]) {
  console.error(`Node.js ${process.versions.node} is too old: use 20.19, 22.12 or newer.`)
  process.exit(1)
}

const wanted = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex')
const mark = 'node_modules/.installed'
const installed = () => existsSync(mark) && readFileSync(mark, 'utf8') === wanted

function install() {
  let reason
  const tried = () => {
    const { status, stderr, error } = spawnSync('npm', ['ci', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error'], {
      stdio: ['ignore', 2, 'pipe'],
      encoding: 'utf8',
      // There it is a script.
      shell: process.platform === 'win32',
    })
    process.stderr.write(stderr ?? '')
    // What went wrong stands after npm's codes and before the advice that belongs to it.
    reason = error?.message ?? /^npm (?:error|ERR!) (?!(?:code|syscall|errno|path|dest)\b)(.*\S)/m.exec(stderr)?.[1]
    return status === 0
  }
  // The network may have hiccups.
  if (!tried() && !tried()) {
    console.error(`The packages cannot be installed: ${reason ?? 'see above'}`)
    process.exit(1)
  }
  writeFileSync(mark, wanted)
}

if (!installed()) {
  console.log('Installing packages…')
  await alone(() => installed() || install())
}
