// What each position earns with an item, a card or an amount.
import { CommissionScope } from '@velmora/contract/codes'
import { rewardParts, type JobCommissionRule, type RuleCalls, type SharedRule } from '@velmora/contract/staff/rules'
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, sql, type SQL } from 'drizzle-orm'
import { z, type ZodType } from 'zod'
import { card_types } from '../../cards/schema'
import { product } from '../../items/schema'
import { ownRows } from '../../platform/database/rows'
import { isVisible } from '../../platform/database/visible'
import { calls, type Read } from '../../platform/http/calls'
import { chosenIds, code, figureText, flag, id, json, lines, maybe, money } from '../../platform/input'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { commission_rule, commission_rule_job, job } from '../schema'
import { isCardOnSale, isOnSale } from './targets'

/** Nothing was typed where the amount is 0. */

/** The rule that holds here: the store's own before one of its chain. */
async function ruleOf(shop: Shop, { id = 0, type_data }: { id?: Id; type_data: CommissionScope }) {
  const { store_id } = commission_rule
  const [rule] = await shop.tx
    .select()
    .from(commission_rule)
    .where(and(eq(commission_rule.type_data, type_data), eq(commission_rule.target_id, id), isVisible(shop, 'commission', store_id)))
    .orderBy(sql`${store_id} <> ${shop.store}`, commission_rule.id)
    .limit(1)
  if (!rule) return []
  const jobs = await shop.tx
    .select()
    .from(commission_rule_job)
    .where(eq(commission_rule_job.rule_id, rule.id))
    .orderBy(commission_rule_job.job_id)
  const shared = { compute_mode: rule.compute_mode, deduct_data: rule.deduct_data, cost_ratio: figureText(rule.cost_ratio) } as SharedRule
  return jobs.map(row => {
    const rewards = rewardParts.map(part => ({
      [`${part}type`]: row[`${part}type`],
      [`${part}radio`]: figureText(row[`${part}radio`]),
      [`${part}money`]: figureText(row[`${part}money`]),
    }))
    return { job_id: row.job_id, ...shared, ...(Object.assign({}, ...rewards) as Omit<JobCommissionRule, 'job_id'>) }
  })
}

type Sent = Read<RuleCalls['/productSet/save']['sent']>

/** Each chosen thing gets this rule in place of its own; rules of other stores stay. */
async function saveRule(shop: Shop, sent: Sent) {
  const { type_data, sets, compute_mode, deduct_data } = sent
  if (deduct_data && Number(sent.cost_ratio) > 100) refuse('请填写按比例扣除成本')
  const cost_ratio = (deduct_data && Number(sent.cost_ratio) && sent.cost_ratio) || null
  const jobs = sets.map(({ job_id }) => job_id)
  if (jobs.length && (await shop.tx.$count(job, and(inArray(job.id, jobs), ownRows(shop, job, 'commission')))) !== jobs.length)
    refuse(notFound)
  const { rows: rules } = await shop.tx.execute<{ id: Id }>(sql`
    insert into ${commission_rule} (store_id, type_data, target_id, compute_mode, deduct_data, cost_ratio)
    select ${shop.store}, ${type_data}, id, ${compute_mode}, ${deduct_data}, ${cost_ratio} from (${await targets(shop, sent)}) chosen
    on conflict (store_id, type_data, target_id)
    do update set compute_mode = excluded.compute_mode, deduct_data = excluded.deduct_data, cost_ratio = excluded.cost_ratio
    returning id`)
  if (!rules.length) refuse(notFound)
  const ids = sql`${sql.param(rules.map(({ id }) => Number(id)))}::bigint[]`
  await shop.tx.delete(commission_rule_job).where(sql`${commission_rule_job.rule_id} = any(${ids})`)
  const columns = (of = sql``) =>
    sql.join(
      ['job_id', ...fields].map(name => sql`${of}${sql.identifier(name)}`),
      sql`, `,
    )
  await shop.tx.execute(sql`
    insert into ${commission_rule_job} (rule_id, ${columns()})
    select rule, ${columns(sql`job.`)}
    from unnest(${ids}) rule, jsonb_populate_recordset(null::${commission_rule_job}, ${JSON.stringify(sets)}::jsonb) job`)
  return null
}

async function targets(shop: Shop, { type_data, product_ids, card_ids }: Sent): Promise<SQL> {
  const among = (joined = '') => sql`any(${sql.param(chosenIds.parse(joined ? joined.split(',') : []))}::bigint[])`
  const { goods, service, card } = CommissionScope
  if (type_data === goods || type_data === service)
    return sql`select id from ${product} where ${await isOnSale(shop, type_data)} and id = ${among(product_ids)}`
  if (type_data === card) return sql`select id from ${card_types} where ${await isCardOnSale(shop)} and id = ${among(card_ids)}`
  return sql`select 0 as id`
}

export const ratio = money.refine(value => Number(value) <= 100, '提成比例不能大于100')
const kind = z.preprocess(value => Number(value) || 1, z.literal([1, 2]))
const rewards: Record<string, ZodType> = Object.assign(
  {},
  ...rewardParts.map(part => ({ [`${part}type`]: kind, [`${part}radio`]: ratio, [`${part}money`]: money })),
)
const fields = Object.keys(rewards)
const scope = code(CommissionScope)

export default calls<Pick<RuleCalls, '/productSet/getInfo' | '/productSet/save'>>({
  '/productSet/getInfo': { right: 'commissionSetting', input: z.object({ id: maybe(id), type_data: scope }), run: ruleOf },
  '/productSet/save': {
    writes: true,
    right: 'commissionSetting',
    done: '设置成功',
    input: z.object({
      type_data: scope,
      product_ids: z.string().optional(),
      card_ids: z.string().optional(),
      sets: json(lines(z.object({ job_id: id, ...rewards }) as unknown as ZodType<JobCommissionRule>), []),
      compute_mode: kind,
      deduct_data: flag,
      cost_ratio: money,
    }),
    run: saveRule,
  },
})
