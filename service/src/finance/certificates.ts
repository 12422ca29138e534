// Pictures of identity papers, licences and premises. Their files are shown to the store alone, for an hour at a time.
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { day, hour } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, eq, gt, inArray, isNotNull, isNull, lt, or } from 'drizzle-orm'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { forgottenBefore } from '../platform/backup/daily'
import type { Tx } from '../platform/database/database'
import { admit, success } from '../platform/http/answer'
import type { Service } from '../platform/http/http'
import { keepFile, readPicture } from '../platform/http/uploads'
import type { Job } from '../platform/schedule'
import { store } from '../platform/schema'
import { notFound, refuse, type Shop } from '../platform/shop'
import { certificate, merchant_account } from './schema'

/** More than all forms of an application ask for, several times over. */
const mostOfDay = 100

const pathOf = (name: string) => join('certificates', name)

type Certificate = typeof certificate.$inferSelect

const sign = ({ id, secret }: Certificate, until: number) => createHmac('sha256', secret).update(`${id} ${until}`).digest('hex')

/** Where a picture can be seen for a while: its tag sends no headers that would say who looks. */
export function signedAddress(picture: Certificate, now: Date): string {
  const until = now.getTime() + hour
  return `/uploads/certificates/${picture.id}?until=${until}&sign=${sign(picture, until)}`
}

/** While others decide on an application, and once they have agreed, its papers stay as they are. */
export async function checkOpen(tx: Tx, store: Id) {
  const [account] = await tx.select().from(merchant_account).where(eq(merchant_account.store_id, store)).for('no key update')
  if (account && ['3', '5'].includes(account.audit_status)) refuse('资料正在审核中，不能修改')
  if (account?.audit_status === '0') refuse('支付账户已开通，不能修改资料')
}

export async function deleteCertificate({ tx, store, now }: Shop, { id }: { id: Id }): Promise<null> {
  const thisCertificate = and(eq(certificate.id, id), eq(certificate.store_id, store))
  const [found] = await tx.select().from(certificate).where(thisCertificate)
  if (!found) refuse(notFound)
  if (found.submitted) await checkOpen(tx, store)
  await tx.update(certificate).set({ deleted_at: now() }).where(thisCertificate)
  return null
}

async function saveCertificate(service: Service, request: FastifyRequest) {
  const { store } = request.signIn!
  let picture: Awaited<ReturnType<typeof readPicture>> | undefined
  let pic_mode = ''
  for await (const part of request.parts()) {
    if (part.type === 'file') picture = await readPicture(part, 'fileName')
    else if (part.fieldname === 'picMode') pic_mode = String(part.value)
  }
  if (!picture) refuse('请选择图片')
  if (!/^\d\d$/.test(pic_mode)) refuse('参数有误：picMode')
  const { db, now } = service
  const since = new Date(now().getTime() - day)
  if ((await db.$count(certificate, and(eq(certificate.store_id, store), gt(certificate.created_at, since)))) >= mostOfDay)
    refuse('今天上传的图片过多，请明天再试')

  const name = `${randomBytes(16).toString('hex')}.${picture.ext}`
  const row = { store_id: store, pic_mode, name, secret: randomBytes(32).toString('hex'), created_at: now() }
  const [saved] = await keepFile(service, pathOf(name), picture.content, () => db.insert(certificate).values(row).returning())
  return { fileId: saved!.id, oss: signedAddress(saved!, now()) }
}

export function certificateRoutes(http: FastifyInstance, service: Service) {
  const administrator = { onRequest: (request: FastifyRequest) => admit(service, request, { admin: true }) }
  http.post('/api/mch/uploadImage', administrator, async request => success(await saveCertificate(service, request), ''))

  http.get<{ Params: { id: string }; Querystring: { until?: string; sign?: string } }>(
    '/uploads/certificates/:id',
    async ({ params, query }, reply) => {
      const [id, until] = [Number(params.id), Number(query.until)]
      const open = id > 0 && until > service.now().getTime()
      const [found] = open
        ? await service.db
            .select()
            .from(certificate)
            .where(and(eq(certificate.id, id), isNull(certificate.deleted_at)))
        : []
      const given = Buffer.from(query.sign ?? '')
      const wanted = found && Buffer.from(sign(found, until))
      if (!wanted || given.length !== wanted.length || !timingSafeEqual(given, wanted)) return reply.code(404).send()
      return reply
        .type(`image/${found.name.split('.')[1]!.replace('jpg', 'jpeg')}`)
        .header('Cache-Control', 'private, no-store')
        .send(createReadStream(join(service.dataDir, pathOf(found.name))))
    },
  )
}

/** What was deleted, papers with which nobody applied after all, and those of stores that have closed. */
export const removeCertificates: Job = {
  name: 'certificates',
  every: 'minute',
  async run(service) {
    const { db, now } = service
    const neverUsed = and(eq(certificate.submitted, 0), lt(certificate.created_at, new Date(now().getTime() - day)))
    const closed = inArray(certificate.store_id, db.select({ id: store.id }).from(store).where(isNotNull(store.deleted_at)))
    await db
      .update(certificate)
      .set({ deleted_at: now() })
      .where(and(isNull(certificate.deleted_at), or(neverUsed, closed)))
    // Until then a backup would bring it back.
    const gone = await db
      .select()
      .from(certificate)
      .where(lt(certificate.deleted_at, await forgottenBefore(service.dataDir)))
    for (const { id, name } of gone) {
      await rm(join(service.dataDir, pathOf(name)), { force: true })
      await db.delete(certificate).where(eq(certificate.id, id))
    }
  },
}
