// The disk on which the service keeps its data.
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import fs from 'node:fs/promises'

/** PostgreSQL stops where it cannot begin another log file, of 16 MB. */
const least = 64 * 2 ** 20

/** What to say once hardly anything more can be written there. */
export async function diskFault(dir: string): Promise<string> {
  const { blocks, bavail, bsize } = await fs.statfs(dir)
  // Some network folders do not tell.
  return blocks && bavail * bsize < least ? `the disk of ${dir} has only ${Math.floor((bavail * bsize) / 2 ** 20)} MB left` : ''
}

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
