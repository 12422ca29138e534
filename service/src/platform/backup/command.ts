// npm run backup -- FILE, and npm run restore -- FILE
import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Config } from '../config'
import { databaseCode } from '../database/database'
import { database, makeDatabase, ownServer, startPostgres, Taken, type Server } from '../database/postgres'
import { writeBackup } from './backup'
import { restoreBackup } from './restore'

const lockedBy = 'backup'
/** PostgreSQL's code. */
const noDatabase = '3D000'

/** The running service goes on; where none runs, its database is started for this alone. */
async function withServer(config: Config, use: (url: string) => Promise<unknown>) {
  let server: Server | undefined
  try {
    server = await ownServer(config.dataDir, lockedBy, () => {})
  } catch (error) {
    if (!(error instanceof Taken)) throw error
  }
  try {
    await use((server ?? (await startPostgres(config.dataDir))).url(database))
  } catch (error) {
    if (databaseCode(error) === noDatabase) throw new Error(`no service has its data in ${config.dataDir}: name its DATA_DIR`)
    throw error
  } finally {
    await server?.stop()
  }
}

export async function backUpTo(config: Config, name: string) {
  const file = resolve(name)
  if (existsSync(file)) throw new Error(`${file} exists already`)
  const write = (url: string) => writeBackup(url, file, config.dataDir)
  await (config.databaseUrl ? write(config.databaseUrl) : withServer(config, write))
  return `Written: ${file}`
}

/** Fills what is empty, and nothing else. */
export async function restoreFrom(config: Config, name: string) {
  const file = resolve(name)
  if (!existsSync(file)) throw new Error(`${file} does not exist`)
  let pictures = false
  const fill = async (url: string) => void (pictures = await restoreBackup(url, config.dataDir, file))
  if (config.databaseUrl) await fill(config.databaseUrl)
  else {
    const server = await ownServer(config.dataDir, lockedBy, () => {})
    try {
      if (!(await makeDatabase(server, fill))) throw new Error(`the database in ${config.dataDir} is not empty: name another DATA_DIR`)
    } finally {
      await server.stop()
    }
  }
  return pictures
    ? 'Restored.'
    : 'Restored, but pictures are missing: copy the folders "uploads" and "certificates" of the former DATA_DIR.'
}
