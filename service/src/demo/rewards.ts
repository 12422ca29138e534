// What the demo shop's staff earn, and what it takes off large bills.
import type { JobRecord } from '@velmora/contract/staff'
import { eq } from 'drizzle-orm'
import { product } from '../items/schema'
import { full_minus } from '../marketing/schema'
import { saveCommissionSettings } from '../staff/settings'
import { commission_rule, commission_rule_job } from '../staff/schema'
import type { DemoCall, DemoInside } from '.'

/** In percent: of goods, of services, of typed amounts. */
const rates: Record<string, [number, number, number]> = { 美容师: [8, 12, 8], 发型师: [8, 15, 10], 前台: [5, 3, 2] }

export async function fillRewards(call: DemoCall, inside: DemoInside) {
  const { list: jobs } = await call<{ list: JobRecord[] }>('/job')
  await inside(async shop => {
    const { tx, store: store_id } = shop
    await saveCommissionSettings(shop, { royalty_method: 2, zd_commission_switch: 1 })
    const items = await tx.select({ target_id: product.id, type_data: product.type }).from(product).where(eq(product.store_id, store_id))
    const rules = await tx.insert(commission_rule).values([...items, { type_data: 6 }].map(rule => ({ store_id, ...rule }))).returning()
    await tx.insert(commission_rule_job).values(
      rules.flatMap(({ id: rule_id, type_data }) =>
        jobs.map(({ id: job_id, name }) => ({ rule_id, job_id, radio: String(rates[name]![type_data === 6 ? 2 : type_data - 1]), zd_type: 2, zd_money: type_data === 2 ? '5' : '0' })),
      ),
    )
    await tx.insert(full_minus).values({ store_id, full: '500', minus: '30' })
  })
}
