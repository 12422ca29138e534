// The disk on which the service keeps its data.
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import fs from 'node:fs/promises'
import { join } from 'node:path'

/** Says which folder it is to the services that share one. */
export const folderMark = 'uploads/.folder'

/** PostgreSQL stops where it cannot begin another log file, of 16 MB. */
const least = 64 * 2 ** 20

/** What to say once hardly anything more can be written there, or would be after so many bytes. */
export async function diskFault(dir: string, bytes = 0): Promise<string> {
  const { blocks, bavail, bsize } = await fs.statfs(dir)
  // Some network folders do not tell.
  return blocks && bavail * bsize < least + bytes ? `the disk of ${dir} has only ${Math.floor((bavail * bsize) / 2 ** 20)} MB left` : ''
}

let asked: Promise<unknown> | undefined

/**
 * Waits for a folder on the network, which may give no answer for minutes. Everybody waits for one question: each of his own would keep one
 * of the four threads, by which people sign in and long replies are compressed.
 */
export const folderAnswers = (dataDir: string) =>
  (asked ??= fs
    .readFile(join(dataDir, folderMark))
    .catch(() => {})
    .finally(() => (asked = undefined)))

/** A text that all services on this folder share: the first one writes it. Nobody else may read it. */
export function sharedText(file: string, text: string): string {
  try {
    writeFileSync(file, text, { flag: 'wx', mode: 0o600 })
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') {
      rmSync(file, { force: true })
      throw error
    }
  }
  return readFileSync(file, 'utf8').trim()
}
