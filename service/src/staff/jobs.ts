// The positions that employees hold.
import type { JobCalls, JobRecord } from '@velmora/contract/staff/jobs'
import type { Id } from '@velmora/contract/wire'
import { and, count, eq, getTableColumns, isNull, ne, type SQL } from 'drizzle-orm'
import { z } from 'zod'
import { inChain } from '../platform/chain'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { id, maybe, oneOrTwo, text } from '../platform/input'
import { store } from '../platform/schema'
import { notFound, refuse, type Shop } from '../platform/shop'
import { job, staff } from './schema'

const { store_id: _, created_at: __, deleted_at: ___, ...columns } = getTableColumns(job)

async function jobsOf(shop: Shop, condition?: SQL) {
  const rows = await shop.tx
    .select(columns)
    .from(job)
    .where(and(ownRows(shop, job, 'commission'), condition))
    .orderBy(job.id)
  return rows as JobRecord[]
}

/** What a service earns is set for each position. */
function jobsWithStaff(shop: Shop) {
  return shop.tx
    .select({ id: job.id, name: job.name, person_num: count(staff.id) })
    .from(job)
    .leftJoin(staff, and(eq(staff.job_id, job.id), isNull(staff.deleted_at)))
    .where(ownRows(shop, job, 'commission'))
    .groupBy(job.id)
    .orderBy(job.id)
}

/** Once stores stop sharing them, staff go on in positions of their own store: no rule could name the others. */
export async function keepPositions(shop: Shop) {
  const { tx } = shop
  const borrowed = await tx
    .selectDistinct({ store_id: staff.store_id, position: job })
    .from(staff)
    .innerJoin(store, eq(store.id, staff.store_id))
    .innerJoin(job, eq(job.id, staff.job_id))
    .where(and(inChain(shop), ne(job.store_id, staff.store_id), isNull(staff.deleted_at)))
  for (const { store_id, position } of borrowed) {
    const { id: shared, created_at: _, ...fields } = position
    const own = ownRows({ tx, store: store_id }, job, 'commission')
    if (await tx.$count(job, and(eq(job.id, shared), own))) continue
    const [namesake] = await tx
      .select({ id: job.id })
      .from(job)
      .where(and(eq(job.name, position.name), own))
      .limit(1)
    const [kept] = namesake
      ? [namesake]
      : await tx
          .insert(job)
          .values({ ...fields, store_id })
          .returning()
    await tx
      .update(staff)
      .set({ job_id: kept!.id })
      .where(and(eq(staff.store_id, store_id), eq(staff.job_id, shared)))
  }
}

async function saveJob(shop: Shop, { id, ...fields }: Partial<JobRecord>) {
  if (!id && !fields.name) refuse(noName)
  await saveRow(shop, job, id, fields, 'commission')
  return null
}

async function deleteJob(shop: Shop, { id }: { id: Id }) {
  await deleteRow(shop, job, id, 'commission')
  const [holder] = await shop.tx
    .select({ name: staff.name })
    .from(staff)
    .where(and(eq(staff.job_id, id), isNull(staff.deleted_at)))
    .limit(1)
  if (holder) refuse(`${holder.name}等员工还在此岗位，请先调整`)
  return null
}

const noName = '请输入岗位名称'
const rate = text(20)
const form = z
  .object({
    // Kept as it was typed.
    name: z
      .string()
      .max(20)
      .refine(name => name.trim(), noName),
    goods_commission: rate,
    card_commission: rate,
    service_commission: rate,
    all_open: oneOrTwo,
    all_goods_commission: rate,
    all_card_commission: rate,
    all_service_commission: rate,
  })
  .partial()
  .extend({ id: maybe(id) })

export default calls<JobCalls>({
  '/job': { run: async shop => ({ list: await jobsOf(shop) }) },
  // Their names only: a field of a rule would stand before the one that was saved.
  '/productSet/jobList': { run: jobsWithStaff },
  '/job/info': {
    input: z.object({ id }),
    run: async (shop, { id }) => ({ job: (await jobsOf(shop, eq(job.id, id)))[0] ?? refuse(notFound) }),
  },
  // Commission rules need positions too.
  '/job/post': { writes: true, right: ['jobSetting', 'commissionSetting'], done: '保存成功', input: form, run: saveJob },
  '/job/del': { writes: true, right: 'jobSetting', input: z.object({ id }), run: deleteJob },
})
