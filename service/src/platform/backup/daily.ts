// A copy of the database for each day, beside it: whoever runs the service takes them to another machine.
import { mkdir, readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { timeText } from '../dates'
import { diskFault, folderAnswers } from '../disk'
import type { Job } from '../schedule'
import { writeBackup } from './backup'

const keptBackups = 14
const backupName = /^(\d{4}-\d\d-\d\dT\d\d)-(\d\d)-(\d\d)\.backup$/

async function folderOf(dataDir: string): Promise<string> {
  const folder = join(dataDir, 'backups')
  await folderAnswers(dataDir)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  return folder
}

/** By when they were begun, the oldest first. */
const backupsIn = async (folder: string) => (await readdir(folder)).filter(name => backupName.test(name)).sort()

export const backUp: Job = {
  name: 'backup',
  every: 'day',
  async run({ db, dataDir, now }) {
    const folder = await folderOf(dataDir)
    // Where a service was killed while it wrote one.
    for (const name of await readdir(folder)) if (name.endsWith('.part')) await rm(join(folder, name), { force: true })
    // The last room on the disk is for selling.
    const latest = (await backupsIn(folder)).at(-1)
    const fault = await diskFault(folder, latest ? (await stat(join(folder, latest))).size : 0)
    if (fault) throw new Error(fault)
    // By the shops' clock: whoever asks for last Tuesday means theirs.
    const begun = timeText(now()).replace(' ', 'T').replaceAll(':', '-')
    await writeBackup(db.$client.options.connectionString!, join(folder, `${begun}.backup`))
    for (const name of (await backupsIn(folder)).slice(0, -keptBackups)) await rm(join(folder, name), { force: true })
  },
}

/** No backup refers any more to what was deleted before this. */
export async function forgottenBefore(dataDir: string): Promise<Date> {
  const [oldest] = await backupsIn(await folderOf(dataDir))
  if (!oldest) return new Date('9999-01-01')
  const [, hour, minute, second] = backupName.exec(oldest)!
  return new Date(`${hour}:${minute}:${second}`)
}
