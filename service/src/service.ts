import { randomBytes } from 'node:crypto'
import { createServer } from 'node:net'
import { networkInterfaces } from 'node:os'
import { acts, handlers, hooks, jobs, routes } from './areas'
import { closeDemo, fillDemo } from './demo'
import type { Config } from './platform/config'
import { connect } from './platform/database/database'
import { migrateDatabase } from './platform/database/migrations'
import { database, makeDatabase, ownServer } from './platform/database/postgres'
import { diskFault } from './platform/disk'
import { openHttp, type Service } from './platform/http/http'
import { checkFolder } from './platform/http/uploads'
import { logError } from './platform/log'
import { checkSandbox, connectOutside } from './platform/outside/connect'
import { deskKeyFile, deskPath, readDeskKey } from './platform/outside/desk-routes'
import { setCustomersAddress } from './platform/qr'
import { startSchedule } from './platform/schedule'

export interface Running {
  url: string
  /** Where testers read messages, pay and approve, while nobody outside is connected. */
  sandbox: string | undefined
  /** Else where whoever runs the service decides what stores ask for, and the file with the key to it. */
  desk: { url: string; keyFile: string } | undefined
  /** How to sign in to the demo shop, where there is one. */
  demo: { account: string; password: string } | undefined
  stop(): Promise<void>
}

/** Starts the service; `lost` is called when another one has taken over its own database. */
export async function startService(config: Config, lost: (error: unknown) => void = () => {}): Promise<Running> {
  process.env.TZ = config.timeZone
  await portFree(config)
  const server = config.databaseUrl ? undefined : await ownDatabase(config, lost)
  try {
    const shop = await openShop(config, server?.url ?? config.databaseUrl, server?.dir)
    const fault = await diskFault(server?.dir ?? config.dataDir)
    if (fault) logError('start', fault)
    await shop.http.listen({ host: config.host, port: config.port })
    const stopSchedule = startSchedule(shop.service, jobs)
    const { port } = shop.http.server.address() as { port: number }
    const url = config.address || `http://${nameOf(config.host)}:${port}`
    setCustomersAddress(config.customers || url)
    const { deskKey, outside } = shop.service
    const desk = url + deskPath(outside.played)
    return {
      url,
      sandbox: outside.played ? `${desk}?key=${deskKey}` : undefined,
      desk: outside.played ? undefined : { url: desk, keyFile: deskKeyFile(config.dataDir) },
      demo: shop.demo,
      async stop() {
        stopSchedule()
        await shop.close()
        await server?.stop()
      },
    }
  } catch (error) {
    await server?.stop()
    throw error
  }
}

/** The calls on a database that has all tables and, where it is wanted, the demo shop. */
async function openShop(config: Config, url: string, databaseDir?: string) {
  await migrateDatabase(url)
  const db = connect(url)
  const outside = connectOutside(config.outside, db)
  const service: Service = {
    db,
    outside,
    dataDir: config.dataDir,
    databaseDir,
    proxies: config.proxies,
    appDir: config.appDir,
    deskKey: outside.played ? randomBytes(8).toString('hex') : readDeskKey(config.dataDir),
    now: () => new Date(),
    hooks,
  }
  const http = openHttp(service, handlers, acts, routes)
  const close = async () => {
    await http.close()
    await db.close()
  }
  try {
    if (config.databaseUrl) await checkFolder(service)
    if (!config.outside) await checkSandbox(db)
    if (!outside.played) await closeDemo(service)
    return { service, http, close, demo: config.demo ? await fillDemo(http, service, config.demoPassword) : undefined }
  } catch (error) {
    await close()
    throw error
  }
}

/** The service's own database. */
async function ownDatabase(config: Config, lost: (error: unknown) => void) {
  const server = await ownServer(config.dataDir, `http://${config.host}:${config.port}`, lost)
  try {
    await makeDatabase(server, async url => (await openShop(config, url)).close())
    return { ...server, url: server.url(database) }
  } catch (error) {
    const fault = await diskFault(server.dir)
    await server.stop()
    throw fault ? new Error(fault) : error
  }
}

/** By which others reach this machine, too, when it listens everywhere. */
function nameOf(host: string): string {
  const everywhere = host === '0.0.0.0' || host === '::'
  const outside = Object.values(networkInterfaces())
    .flat()
    .find(one => one?.family === 'IPv4' && !one.internal)
  const name = everywhere ? (outside?.address ?? 'localhost') : host
  return name.includes(':') ? `[${name}]` : name
}

/** Looked at first, so that a second start touches nothing. */
function portFree({ host, port }: Config): Promise<void> {
  return new Promise((resolve, reject) => {
    const probe = createServer()
    probe.once('error', reject)
    probe.listen({ host, port }, () => probe.close(() => resolve()))
  })
}
