// Dependencies point one way: no area needs another that needs it, be it through a third.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

/** Tables name each other's rows, and tests use whatever they like. */
const free = /\bschema(\.ts)?$|\btest(ing)?\b/

let wrong = false
for (const part of ['contract/src', 'service/src', 'app/src']) {
  const areaOf = path => path.slice(part.length + 1).split(/[/.]/)[0]
  let needs = readdirSync(part, { recursive: true })
    .map(name => join(part, name))
    .filter(file => /\.(ts|vue)$/.test(file) && !free.test(file))
    .flatMap(file =>
      [...readFileSync(file, 'utf8').matchAll(/^(?:im|ex)port\b[^'=]*'(@\/|\.[^']*\/)([^']*)'/gm)].map(([, folder, name]) => {
        const needed = folder === '@/' ? join(part, name) : join(file, '..', folder, name)
        return { file, needed, from: areaOf(file), to: areaOf(needed) }
      }),
    )
    .filter(({ needed, from, to }) => from !== to && !free.test(needed))
  // Whoever needs nobody, or is needed by nobody, is in no circle.
  for (let before; before !== needs.length;) {
    before = needs.length
    needs = needs.filter(({ from, to }) => needs.some(next => next.from === to) && needs.some(last => last.to === from))
  }
  if (!needs.length) continue
  wrong = true
  const often = ({ from, to }) => needs.filter(other => other.from === from && other.to === to).length
  console.error(`Areas of ${part} need each other. The rarest directions are most likely the wrong ones:`)
  for (const { file, needed } of needs.toSorted((a, b) => often(a) - often(b)).slice(0, 8)) console.error(`  ${file} needs ${needed}`)
}
if (wrong) process.exit(1)
