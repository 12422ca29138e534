// The positions that employees hold.
import type { JobCalls, JobRecord } from '@velmora/contract/staff/jobs'
import type { Id } from '@velmora/contract/wire'
import { and, count, eq, getTableColumns, inArray, isNull, notInArray, type SQL } from 'drizzle-orm'
import { z } from 'zod'
import { inChain } from '../platform/chain'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { id, maybe, oneOrTwo, text } from '../platform/input'
import { store } from '../platform/schema'
import { notFound, refuse, type Shop } from '../platform/shop'
import { commission_rule, commission_rule_job, job, staff } from './schema'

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

/**
 * Once stores stop or begin to share positions, staff go on in one that the rules there can name: of several stores' positions with
 * one name the first, or else one of their own store.
 */
export async function matchPositions(shop: Shop) {
  const { tx } = shop
  const held = await tx
    .selectDistinct({ store_id: staff.store_id, position: job })
    .from(staff)
    .innerJoin(store, eq(store.id, staff.store_id))
    .innerJoin(job, eq(job.id, staff.job_id))
    .where(and(inChain(shop), isNull(staff.deleted_at)))
    .orderBy(job.id)
  for (const { store_id, position } of held) {
    const { id: former, created_at: _, deleted_at: __, ...fields } = position
    const [first] = await tx
      .select({ id: job.id, store_id: job.store_id })
      .from(job)
      .where(and(eq(job.name, position.name), ownRows({ tx, store: store_id }, job, 'commission')))
      .orderBy(job.id)
      .limit(1)
    // A store may have two of one name on purpose.
    if (first?.store_id === position.store_id) continue
    const [kept] = first
      ? [first]
      : await tx
          .insert(job)
          .values({ ...fields, store_id })
          .returning()
    await tx
      .update(staff)
      .set({ job_id: kept!.id })
      .where(and(eq(staff.store_id, store_id), eq(staff.job_id, former)))
    await renameInRules(shop, store_id, former, kept!.id)
    if (position.store_id === store_id) await tx.update(job).set({ deleted_at: shop.now() }).where(eq(job.id, former))
  }
}

/** What a store has set for one position holds for another, unless that has rewards of its own. */
async function renameInRules({ tx }: Shop, store_id: Id, former: Id, job_id: Id) {
  const { rule_id } = commission_rule_job
  const own = tx.select({ id: commission_rule.id }).from(commission_rule).where(eq(commission_rule.store_id, store_id))
  const named = tx.select({ id: rule_id }).from(commission_rule_job).where(eq(commission_rule_job.job_id, job_id))
  await tx
    .update(commission_rule_job)
    .set({ job_id })
    .where(and(eq(commission_rule_job.job_id, former), inArray(rule_id, own), notInArray(rule_id, named)))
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
