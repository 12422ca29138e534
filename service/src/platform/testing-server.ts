// One database server for a whole test run, with the tables ready to be copied.
import { spawn } from 'node:child_process'
import { chmodSync, mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { connect } from './database/database'
import { migrateDatabase } from './database/migrations'
import { startPostgres } from './database/postgres'
import { template } from './testing'

/** Nothing on it outlives the run, so it need not be safe on disk. */
const fast = ['fsync=off', 'synchronous_commit=off', 'full_page_writes=off']

export async function testServer(settings = fast) {
  const dir = mkdtempSync(join(tmpdir(), 'velmora-test-'))
  chmodSync(dir, 0o711)
  const server = await startPostgres(dir, [...settings, 'max_connections=400'])
  // However the run ends, its pipe closes: then the server goes, and its folder.
  const pid = readFileSync(join(dir, 'database/postmaster.pid'), 'utf8').split('\n')[0]!
  const keeper = spawn(
    'sh',
    ['-c', 'cat >/dev/null; kill -INT "$1"; while kill -0 "$1" 2>/dev/null; do sleep 0.05; done; rm -rf "$2"', 'sh', pid, dir],
    {
      stdio: ['pipe', 'ignore', 'ignore'],
      detached: true,
    },
  )
  keeper.unref()

  return { url: server.url, stop: () => void keeper.stdin.end() }
}

export async function createDatabase(server: { url(database: string): string }, name: string) {
  const db = connect(server.url('postgres'), 1)
  await db.execute(`create database ${name}`)
  await db.close()
}

export default async function setup(project: TestProject) {
  const server = await testServer()
  await createDatabase(server, template)
  await migrateDatabase(server.url(template))
  project.provide('postgres', server.url('DATABASE'))
  return server.stop
}
