// Types, lint and every test. The last line says how many passed and failed.
import './install.mjs'
import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const { browser } = await import('./browser.mjs')
const { buildApp } = await import('./build.mjs')
const { checkReplies } = await import('./replies.mjs')
process.env.CHROMIUM = await browser()

const run = (command, ...args) =>
  new Promise(resolve => {
    const child = spawn(process.execPath, [command, ...args], { stdio: ['ignore', 'pipe', 'pipe'] })
    let output = ''
    child.stdout.on('data', text => (output += text))
    child.stderr.on('data', text => (output += text))
    child.on('close', code => resolve({ ok: code === 0, output }))
  })

/** What was found out last time need not be found out again. */
const types = (checker, project, name) =>
  run(checker, '-p', project, '--incremental', '--tsBuildInfoFile', `node_modules/.cache/types/${name}.json`)
const tsc = 'node_modules/typescript/bin/tsc'
// They run beside the tests.
const checks = {
  'types of the service': types(tsc, '.', 'service'),
  'types of the journeys': types(tsc, 'journeys', 'journeys'),
  'types of the app': types('node_modules/vue-tsc/bin/vue-tsc.js', 'app', 'app'),
  lint: run('node_modules/oxlint/bin/oxlint', '--deny-warnings'),
  'format (npm run format)': run('node_modules/oxfmt/bin/oxfmt', '--check'),
  tags: run('scripts/tags.mjs'),
  directions: run('scripts/directions.mjs'),
}

process.env.APP_DIR = await buildApp()
const results = mkdtempSync(join(tmpdir(), 'velmora-results-'))
const report = join(results, 'tests.json')
process.env.REPLIES = join(results, 'replies')
mkdirSync(process.env.REPLIES)
const tests = spawn(
  process.execPath,
  [
    'node_modules/vitest/vitest.mjs',
    'run',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
    ...process.argv.slice(2),
  ],
  {
    stdio: 'inherit',
  },
)
const code = await new Promise(resolve => tests.on('close', resolve))
checks['replies fit the contract'] = checkReplies(process.env.REPLIES, project => run(tsc, '-p', project))
let passed = 0
let failed = 0
for (const [name, check] of Object.entries(checks)) {
  const { ok, output } = await check
  if (ok) passed++
  else failed++
  console.log(`${ok ? 'passed' : 'FAILED'}: ${name}`)
  if (!ok) console.log(output)
}
try {
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'))
  passed += numPassedTests
  failed += numFailedTests
} catch {
  console.error('The tests did not finish.')
}
rmSync(results, { recursive: true, force: true })
// A file that cannot be loaded counts no test, yet the run has failed.
if (code !== 0 && failed === 0) failed = 1
console.log(`${passed} passed, ${failed} failed`)
process.exit(failed ? 1 : 0)
