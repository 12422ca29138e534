import { createServer } from 'node:net'
import { handlers, jobs } from './areas'
import { fillDemo } from './demo'
import type { Config } from './platform/config'
import { connect, migrateDatabase } from './platform/database'
import { openHttp, type Service } from './platform/http'
import { connectOutside } from './platform/outside'
import { ownServer, startPostgres } from './platform/postgres'
import { startSchedule } from './platform/schedule'

export interface Running {
  url: string
  /** How to sign in to the demo shop, where there is one. */
  demo: { account: string; password: string } | undefined
  stop(): Promise<void>
}

/** Starts the service; `lost` is called when its own database has gone. */
export async function startService(config: Config, lost: () => void = () => {}): Promise<Running> {
  process.env.TZ = config.timeZone
  const address = `http://${config.host}:${config.port}`
  await portFree(config)

  const own = config.databaseUrl ? undefined : await startPostgres(config.dataDir)
  const lock = own && (await ownServer(own.url('postgres'), address, lost))
  const url = own ? own.url('velmora') : config.databaseUrl
  if (lock && !(await lock.query(`select 1 from pg_database where datname = 'velmora'`)).rowCount) {
    await lock.query('create database velmora')
  }
  await migrateDatabase(url)

  const db = connect(url)
  const service: Service = { db, outside: connectOutside(config.outside, db), dataDir: config.dataDir, appDir: config.appDir, now: () => new Date() }
  const http = openHttp(service, handlers)
  const demo = config.demo ? await fillDemo(http, service, config.demoPassword) : undefined
  await http.listen({ host: config.host, port: config.port })
  const stopSchedule = startSchedule(service, jobs)

  const { port } = http.server.address() as { port: number }
  return {
    url: `http://${config.host}:${port}`,
    demo,
    async stop() {
      stopSchedule()
      await http.close()
      await db.close()
      lock?.removeAllListeners('error').on('error', () => {})
      await lock?.end()
      await own?.stop()
    },
  }
}

/** Looked at first, so that a second start touches nothing. */
function portFree({ host, port }: Config): Promise<void> {
  return new Promise((resolve, reject) => {
    const probe = createServer()
    probe.once('error', reject)
    probe.listen({ host, port }, () => probe.close(() => resolve()))
  })
}
