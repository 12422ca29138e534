// One compressed file that holds many, however long each is: every part of it has its length before it.
import { createReadStream, createWriteStream } from 'node:fs'
import { rename, rm } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { constants, createGunzip, createGzip } from 'node:zlib'

export interface Entry {
  name: string
  content: AsyncIterable<Buffer>
}

/** A value as JSON, as the content of an entry. */
export async function* jsonContent(value: unknown) {
  yield Buffer.from(JSON.stringify(value))
}

export async function textOf(content: AsyncIterable<Buffer>): Promise<string> {
  const parts = []
  for await (const part of content) parts.push(part)
  return Buffer.concat(parts).toString()
}

function sized(part: Buffer): Buffer[] {
  const length = Buffer.alloc(4)
  length.writeUInt32BE(part.length)
  return [length, part]
}
const end = Buffer.alloc(4)

async function* pack(entries: AsyncIterable<Entry>) {
  for await (const { name, content } of entries) {
    yield* sized(Buffer.from(name))
    for await (const part of content) if (part.length) yield* sized(part)
    yield end
  }
  yield end
}

/** The file is there once it is whole. Only its owner can read it. */
export async function writeArchive(file: string, entries: AsyncIterable<Entry>) {
  const part = `${file}.part`
  try {
    const gzip = createGzip({ level: constants.Z_BEST_SPEED })
    await pipeline(Readable.from(pack(entries)), gzip, createWriteStream(part, { mode: 0o600, flush: true }))
    await rename(part, file)
  } catch (error) {
    await rm(part, { force: true })
    throw error
  }
}

/** More than any part is long. */
const longestPart = 2 ** 28

export async function* readArchive(file: string): AsyncGenerator<Entry> {
  const unzipped = createGunzip()
  // Whatever fails here ends the reading below.
  pipeline(createReadStream(file), unzipped).catch(() => {})
  const bytes = unzipped[Symbol.asyncIterator]() as AsyncIterator<Buffer>
  const damaged = (): never => {
    throw new Error(`${file} is damaged, or no backup: copy it here once more, or take another one`)
  }
  let left: Buffer = Buffer.alloc(0)
  async function take(size: number): Promise<Buffer> {
    if (size > longestPart) damaged()
    while (left.length < size) {
      const { value, done } = await bytes.next().catch(damaged)
      if (done) damaged()
      left = left.length ? Buffer.concat([left, value]) : value
    }
    const taken = left.subarray(0, size)
    left = left.subarray(size)
    return taken
  }
  const next = async () => take((await take(4)).readUInt32BE())
  async function* content() {
    for (let part; (part = await next()).length;) yield part
  }
  try {
    for (let name; (name = await next()).length;) {
      const parts = content()
      yield { name: name.toString(), content: parts }
      for await (const _ of parts);
    }
    // Only at its very end does it say whether all of it was right.
    await bytes.next().catch(damaged)
  } finally {
    await bytes.return?.()
  }
}

/** Fails unless the file is whole. */
export async function checkArchive(file: string) {
  for await (const _ of readArchive(file));
}
