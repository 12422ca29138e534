import { createHash } from 'node:crypto'
import { statSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

export const projectDir = resolve(dirname(fileURLToPath(import.meta.url)), '../../..')

export interface Config {
  host: string
  port: number
  /** Where people reach the app, if not where this service listens. */
  address: string
  /** The web pages for customers, if not there. */
  customers: string
  /** The proxies in front of it: their addresses, joined by ",". Those on this machine need no mention. */
  proxies: string
  /** Uploads, and the service's own database unless `databaseUrl` names another. */
  dataDir: string
  databaseUrl: string
  /** The built app. */
  appDir: string | undefined
  /** Whether an empty database is filled with the demo shop: never where its customers' numbers would ring real phones. */
  demo: boolean
  demoPassword: string
  /** Who sends messages and takes payments: "sandbox" keeps everything on this machine, as does "" until real money has been taken. */
  outside: string
  /** A day begins at midnight here, for the service, its SQL and its tests. */
  timeZone: string
}

export function readConfig(env: NodeJS.ProcessEnv = process.env): Config {
  const databaseUrl = env.DATABASE_URL ?? ''
  const outside = env.OUTSIDE ?? ''
  const port = Number(env.PORT || 8080)
  // It may hold a password, so it is not repeated.
  if (databaseUrl && !/^(postgres(ql)?:\/\/|socket:|\/)/.test(databaseUrl))
    throw new Error('DATABASE_URL must be an address, such as postgres://name:secret@host/database')
  if (!Number.isInteger(port) || port < 0 || port > 65535) throw new Error(`PORT must be a number up to 65535, not "${env.PORT}"`)
  return {
    host: env.HOST || '127.0.0.1',
    port,
    address: webAddress('ADDRESS', env.ADDRESS),
    customers: webAddress('CUSTOMERS', env.CUSTOMERS),
    proxies: ['loopback', ...(env.PROXIES ?? '').split(',')]
      .map(address => address.trim())
      .filter(Boolean)
      .join(),
    dataDir: env.DATA_DIR ? resolve(env.DATA_DIR) : defaultDataDir(),
    databaseUrl,
    appDir: env.APP_DIR && resolve(projectDir, env.APP_DIR),
    demo: outside !== 'providers' && (env.DEMO ? env.DEMO === '1' : !databaseUrl),
    demoPassword: env.DEMO_PASSWORD ?? '',
    outside,
    timeZone: env.TIME_ZONE || 'Asia/Shanghai',
  }
}

/** Without "https://" phones cannot open what a printed code holds, and providers refuse every payment. */
function webAddress(name: string, given = ''): string {
  if (given && !/^https?:\/\/[^\s/]+\S*$/.test(given))
    throw new Error(`${name} must be an address such as https://shop.example, not "${given}"`)
  return given.replace(/\/+$/, '')
}

/** Beside the project, except for root in a folder that only root may enter: the database server never runs as root. */
function defaultDataDir(): string {
  if (process.getuid?.() !== 0 || openToAll(projectDir)) return join(projectDir, '.data')
  return join('/var/lib/velmora', shortHash(projectDir))
}

/** Whether other users may pass through this folder and all above it. */
export function openToAll(dir: string): boolean {
  for (let folder = resolve(dir); ; folder = dirname(folder)) {
    if (!(statSync(folder).mode & 0o001)) return false
    if (folder === dirname(folder)) return true
  }
}

export function shortHash(text: string): string {
  return createHash('sha256').update(text).digest('hex').slice(0, 12)
}
