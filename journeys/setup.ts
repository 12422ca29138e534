// The demo shop is filled once for all journeys; each gets a copy.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { readConfig } from '../service/src/platform/config'
import { createDatabase, testServer } from '../service/src/platform/testing-server'
import { startService } from '../service/src/service'

declare module 'vitest' {
  interface ProvidedContext {
    /** The pictures of the demo shop. */
    demoFiles: string
  }
}

export default async function setup(project: TestProject) {
  const server = await testServer()
  await createDatabase(server, 'demo')
  const dataDir = mkdtempSync(join(tmpdir(), 'velmora-demo-'))
  const service = await startService({ ...readConfig({ DEMO: '1', DATABASE_URL: server.url('demo') }), port: 0, dataDir })
  await service.stop()
  project.provide('postgres', server.url('DATABASE'))
  project.provide('demoFiles', dataDir)
  return () => {
    server.stop()
    rmSync(dataDir, { recursive: true, force: true })
  }
}
