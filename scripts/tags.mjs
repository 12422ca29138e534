// Components that a file imports are written as they are named there, <FootBar>; global ones and controls keep their hyphens, <van-button>.
// With "write" the tags are put right, otherwise those that are wrong are told.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const write = process.argv[2] === 'write'
const wrong = []
for (const name of readdirSync('app/src', { recursive: true })) {
  if (!name.endsWith('.vue')) continue
  const file = join('app/src', name)
  const text = readFileSync(file, 'utf8')
  let right = text
  for (const [, component] of text.matchAll(/^import (\w+)(?:, \{[^}]*\})? from /gm)) {
    const hyphens = component.replace(/(?<!^)[A-Z]/g, '-$&').toLowerCase()
    if (/^[A-Z]/.test(component)) right = right.replace(new RegExp(`(</?)${hyphens}(?=[\\s>/])`, 'g'), `$1${component}`)
  }
  if (right === text) continue
  if (write) writeFileSync(file, right)
  else wrong.push(file)
}
if (wrong.length) {
  console.error(`Tags unlike the imports (node scripts/tags.mjs write): ${wrong.join(', ')}`)
  process.exit(1)
}
