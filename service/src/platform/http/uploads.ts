import { randomBytes } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { MultipartFile } from '@fastify/multipart'
import { fileTypeFromBuffer } from 'file-type'
import { refuse } from '../shop'

const pictures = new Set(['png', 'jpg', 'gif', 'webp', 'heic', 'avif'])

export function uploadDir(dataDir: string): string {
  const dir = join(dataDir, 'uploads')
  mkdirSync(dir, { recursive: true, mode: 0o700 })
  return dir
}

/** Keeps a picture under a name that nobody can guess, and answers its address. */
export async function saveUpload(dataDir: string, file: MultipartFile | undefined): Promise<string> {
  if (!file || file.fieldname !== 'file') refuse('请选择图片')
  const content = await file.toBuffer().catch(() => refuse('图片不能超过10MB'))
  return keepPicture(dataDir, content)
}

export async function keepPicture(dataDir: string, content: Buffer): Promise<string> {
  const type = await fileTypeFromBuffer(content)
  if (!type || !pictures.has(type.ext)) refuse('只能上传图片')
  const name = `${randomBytes(16).toString('hex')}.${type.ext}`
  await writeFile(join(uploadDir(dataDir), name), content, { flag: 'wx', mode: 0o600 })
  return `/uploads/${name}`
}
