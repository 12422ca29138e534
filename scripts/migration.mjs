// Writes the step that brings databases from what has landed to the tables as the schemas have them now:
//   npm run migration -- NAME
// Steps of one's own that have not landed are written anew in this one, with the lines that were added to them by hand.
import './install.mjs'
import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'

const folder = 'service/migrations'
const name = process.argv[2]?.replace(/\W+/g, '_')

const git = (...args) => execFileSync('git', args, { encoding: 'utf8', maxBuffer: 2 ** 28, stdio: ['ignore', 'pipe', 'ignore'] })
const commit = of => {
  try {
    return git('rev-parse', '--verify', `${of}^{commit}`).trim()
  } catch {
    return undefined
  }
}

/** The last commit of the common branch that this work stands on, or is being merged with. */
const trunk = commit('@{upstream}') ?? commit('origin/main') ?? commit('main')
const landed = commit('MERGE_HEAD') ?? (trunk ? git('merge-base', 'HEAD', trunk).trim() : 'HEAD')

const { register } = await import('tsx/esm/api')
register()
const { generateDrizzleJson, generateMigration } = (await import('drizzle-kit/api')).default ?? (await import('drizzle-kit/api'))

async function tablesIn(root) {
  const tables = {}
  const source = resolve(root, 'service/src')
  const schemas = readdirSync(source, { recursive: true }).filter(file => basename(file) === 'schema.ts')
  for (const file of schemas) Object.assign(tables, await import(pathToFileURL(join(source, file)).href))
  return generateDrizzleJson(tables)
}

/** The schemas as they were, beside ours so that they find the same packages. */
const before = 'node_modules/.cache/landed'
async function landedTables() {
  rmSync(before, { recursive: true, force: true })
  mkdirSync(before, { recursive: true })
  writeFileSync(join(before, 'package.json'), '{ "type": "module" }')
  const files = git('ls-tree', '-r', '--name-only', landed, 'service/src')
    .split('\n')
    .filter(file => file.endsWith('.ts') && !file.endsWith('.test.ts'))
  for (const file of files) {
    mkdirSync(join(before, file, '..'), { recursive: true })
    writeFileSync(join(before, file), git('show', `${landed}:${file}`))
  }
  return tablesIn(before)
}

const steps = readdirSync(folder)
  .filter(name => name.endsWith('.sql'))
  .sort()
  .map(name => `${folder}/${name}`)
const there = new Set(git('ls-tree', '--name-only', landed, `${folder}/`).split('\n'))
const own = steps.filter(file => !there.has(file))
const number = String(1 + Math.max(-1, ...steps.filter(file => there.has(file)).map(file => parseInt(basename(file))))).padStart(4, '0')

const parting = '\n--> statement-breakpoint\n'
const statements = file =>
  readFileSync(file, 'utf8')
    .split(/\s*--> statement-breakpoint\s*/)
    .filter(text => text.trim())
/** What the generator writes begins with capitals. */
const byHand = text => !/^(CREATE|ALTER|DROP) /.test(text.replace(/^(--.*\n)+/, ''))

try {
  const written = await generateMigration(await landedTables(), await tablesIn('.'))
  // Each line added by hand stays behind the statement that it followed.
  const result = written.map(text => text.trim())
  for (const file of own) {
    let previous
    for (const text of statements(file).map(text => text.trim())) {
      if (byHand(text)) result.splice(previous === undefined ? 0 : result.indexOf(previous) + 1 || result.length, 0, text)
      previous = text
    }
  }
  if (!result.length) console.log('The tables are as they were: there is nothing to write.')
  if (result.length && !name && !own.length) throw new Error('Name the step: npm run migration -- NAME')
  for (const file of own) rmSync(file)
  if (result.length) {
    const file = `${folder}/${number}_${name ?? basename(own[0], '.sql').replace(/^\d+_/, '')}.sql`
    writeFileSync(file, `${result.join(parting)}\n`)
    console.log(`Written: ${file}. Read it, and add by hand what becomes of the rows that exist.`)
  }
} finally {
  rmSync(before, { recursive: true, force: true })
}
