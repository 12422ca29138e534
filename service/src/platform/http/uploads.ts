// Pictures that people attach to records. They belong to the store in which they were sent.
import { randomBytes } from 'node:crypto'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { MultipartFile } from '@fastify/multipart'
import { day } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, eq, gt, inArray, isNull, lt, sql, type SQL } from 'drizzle-orm'
import { fileTypeFromBuffer } from 'file-type'
import { forgottenBefore } from '../backup/daily'
import { inChain } from '../chain'
import { transact, type Database, type Tx } from '../database/database'
import { folderAnswers, folderMark, sharedText } from '../disk'
import { logError } from '../log'
import type { Job } from '../schedule'
import { settings, store as stores, upload } from '../schema'
import { readSetting } from '../settings'
import { refuse } from '../shop'
import type { Service } from './http'

/** The setting of the whole service that names the folder. */
export const folderKey = 'data_folder'

const pictures = new Set(['png', 'jpg', 'gif', 'webp', 'heic', 'avif'])
/** A busy workshop photographs every car; a script would go on. */
const mostOfDay = 500
const mostBytes = 5 * 2 ** 30
/** Branches are opened at will, and share what ten stores may keep. */
const mostOfChain = 10 * mostBytes

export const uploadDir = (dataDir: string) => join(dataDir, 'uploads')

/** Says so when others on this database keep their pictures in another folder: each would miss those that were sent to the other. */
export async function checkFolder({ db, dataDir }: Service) {
  const folder = sharedText(join(dataDir, folderMark), randomBytes(8).toString('hex'))
  const registered = await transact(db, async tx => {
    const row = { store_id: 0, key: folderKey, value: { folder } }
    await tx.insert(settings).values(row).onConflictDoNothing()
    return readSetting({ tx, store: 0 }, folderKey, { folder })
  })
  if (registered.folder !== folder)
    logError('DATA_DIR', 'this database is used with another one: services that share it need the same, or pictures are missing')
}

/** Refuses what is no picture, whatever its name says. */
export async function readPicture(file: MultipartFile | undefined, field: string): Promise<{ content: Buffer; ext: string }> {
  if (!file || file.fieldname !== field) refuse('请选择图片')
  const content = await file.toBuffer().catch(() => refuse('图片不能超过10MB'))
  const type = await fileTypeFromBuffer(content)
  if (!type || !pictures.has(type.ext)) refuse('只能上传图片')
  return { content, ext: type.ext }
}

/** Keeps a picture under a name that nobody can guess, and answers its address. */
export async function saveUpload(service: Service, by: { store: Id; admin: { id: Id } }, file: MultipartFile | undefined): Promise<string> {
  const { content, ext } = await readPicture(file, 'file')
  await checkRoom(service, by)
  const name = `${randomBytes(16).toString('hex')}.${ext}`
  const row = { name, store_id: by.store, admin_id: by.admin.id, bytes: content.length, created_at: service.now() }
  await keepFile(service, join('uploads', name), content, () => service.db.insert(upload).values(row))
  return `/uploads/${name}`
}

/** Writes a file and what is known of it: both, or neither. */
export async function keepFile<Row>({ dataDir }: Service, path: string, content: Buffer, writeRow: () => Promise<Row>): Promise<Row> {
  const file = join(dataDir, path)
  await folderAnswers(dataDir)
  try {
    await mkdir(dirname(file), { recursive: true, mode: 0o700 })
    await writeFile(file, content, { flag: 'wx', mode: 0o600 })
    return await writeRow()
  } catch (error) {
    await rm(file, { force: true })
    throw error
  }
}

async function checkRoom({ db, now }: Service, { store, admin }: { store: Id; admin: { id: Id } }) {
  const since = new Date(now().getTime() - day)
  if ((await db.$count(upload, and(eq(upload.admin_id, admin.id), gt(upload.created_at, since)))) >= mostOfDay)
    refuse('今天上传的图片过多，请明天再试')
  const chain = db
    .select({ id: stores.id })
    .from(stores)
    .where(inChain({ tx: db, store }))
  const bytes = (of?: SQL) => sql<number>`coalesce(sum(${upload.bytes}) ${of && sql`filter (where ${of})`}, 0)::float8`
  const [kept] = await db
    .select({ own: bytes(eq(upload.store_id, store)), all: bytes() })
    .from(upload)
    .where(inArray(upload.store_id, chain))
  if (kept!.own >= mostBytes || kept!.all >= mostOfChain) refuse('门店的图片空间已满')
}

/** Gives up a store's pictures, once its records are gone. */
export async function giveUpUploads(tx: Tx, store: Id, now: Date) {
  await tx
    .update(upload)
    .set({ deleted_at: now })
    .where(and(eq(upload.store_id, store), isNull(upload.deleted_at)))
}

/**
 * Deletes the files that were given up, but for those that the chain still shows, whose stores share members and items, or that a backup
 * would bring back.
 */
export const removeUploads: Job = {
  name: 'uploads',
  every: 'minute',
  async run({ db, dataDir }) {
    const deleted = await db
      .select({ name: upload.name })
      .from(upload)
      .where(lt(upload.deleted_at, await forgottenBefore(dataDir)))
      .limit(10_000)
    if (!deleted.length) return
    const shown = await shownUploads(db)
    const [kept, gone] = [true, false].map(stays => deleted.flatMap(({ name }) => (shown.has(name) === stays ? name : [])))
    await db.update(upload).set({ deleted_at: null }).where(inArray(upload.name, kept!))
    for (const name of gone!) await rm(join(uploadDir(dataDir), name), { force: true })
    await db.delete(upload).where(inArray(upload.name, gone!))
  },
}

/** What the rows of these chains name, whichever tables there are. */
async function shownUploads(db: Database): Promise<Set<string>> {
  const { rows: tables } = await db.execute<{ name: string }>(sql`
    select table_name as name from information_schema.columns
    where table_schema = 'public' and column_name = 'store_id' and table_name not in ('upload', 'request_keys')`)
  const rowsWithPictures = (table: string, store: string) => sql`
    select row::text as row from ${sql.identifier(table)} row
    where ${sql.identifier(store)} in (select id from living) and strpos(row::text, '/uploads/') > 0 and to_jsonb(row) ->> 'deleted_at' is null`
  const { rows } = await db.execute<{ name: string }>(sql`
    with living as (
      select other.id from store other join store own on coalesce(own.parent_id, own.id) = coalesce(other.parent_id, other.id)
      where other.deleted_at is null and own.id in (select store_id from upload where deleted_at is not null)
    )
    select distinct found[1] as name
    from (${sql.join([rowsWithPictures('store', 'id'), ...tables.map(({ name }) => rowsWithPictures(name, 'store_id'))], sql` union all `)}) as rows,
      regexp_matches(row, '/uploads/(\\w+\\.\\w+)', 'g') as found`)
  return new Set(rows.map(({ name }) => name))
}
