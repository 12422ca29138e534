// Holds what the service has answered in its tests to the contract: a reply may say more, but nothing less and nothing else.
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const folder = 'node_modules/.cache/replies'

const head = `import type { Data } from '@velmora/contract'
import type { JsonText } from '@velmora/contract/wire'
type Said<T> = T extends JsonText<unknown> ? string : T extends object ? { readonly [Field in keyof T]: Said<T[Field]> } : T
const hold = <T>() => <const Reply extends Said<T>>(reply: Reply) => reply
export default [
`

/** `check` runs the compiler on a project. */
export async function checkReplies(kept, check) {
  const lines = readdirSync(kept).flatMap(file => readFileSync(join(kept, file), 'utf8').trimEnd().split('\n'))
  // The journeys alone leave none.
  if (!lines.length) return { ok: true, output: '' }
  const replies = [...new Set(lines)].map(line => line.split('\t'))
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'replies.ts'), `${head}${replies.map(([path, data]) => `hold<Data<'${path}'>>()(${data}),\n`).join('')}]\n`)
  writeFileSync(join(folder, 'tsconfig.json'), '{ "extends": "../../../tsconfig.base.json", "files": ["replies.ts"] }')
  const { ok, output } = await check(folder)
  const first = head.split('\n').length
  return { ok, output: output.replace(/^.*?replies\.ts\((\d+),\d+\)/gm, (_, line) => replies[line - first][0]) }
}
