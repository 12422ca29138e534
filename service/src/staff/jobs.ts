// The positions that employees hold.
import type { JobCalls, JobRecord } from '@velmora/contract/staff/jobs'
import type { Id } from '@velmora/contract/wire'
import { and, count, eq, getTableColumns, isNull, sql, type SQL } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { z } from 'zod'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { id, maybe, oneOrTwo, text } from '../platform/input'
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

const held = alias(job, 'held')

/** What a service earns is set for each position. Those of several stores with one name are one: all who hold them are paid by it. */
async function jobsWithStaff(shop: Shop) {
  const holders = shop.tx
    .select({ count: count() })
    .from(staff)
    .innerJoin(held, eq(held.id, staff.job_id))
    .where(and(eq(held.name, job.name), ownRows(shop, staff, 'commission')))
  const jobs = await shop.tx
    .selectDistinctOn([job.name], { id: job.id, name: job.name, person_num: sql`(${holders})`.mapWith(Number) })
    .from(job)
    .where(ownRows(shop, job, 'commission'))
    .orderBy(job.name, job.id)
  return jobs.toSorted((one, other) => one.id - other.id)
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
