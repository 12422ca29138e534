// What the demo shop's staff earn, position by position.
import { CommissionScope } from '@velmora/contract/codes'
import { and, eq, isNull } from 'drizzle-orm'
import { card_types } from '../../cards/schema'
import { product } from '../../items/schema'
import { commission_rule, commission_rule_job, job } from '../../staff/schema'
import { saveCommissionSettings } from '../../staff/settings'
import type { DemoCall, DemoInside } from '../calls'

const { goods, service, card, counts, storedValue, typedAmount } = CommissionScope

/** In percent. */
const rates: Record<CommissionScope, Record<string, number>> = {
  [goods]: { 美容师: 8, 发型师: 8, 前台: 5 },
  [service]: { 美容师: 12, 发型师: 15, 前台: 3 },
  [card]: { 美容师: 5, 发型师: 4, 前台: 3 },
  [counts]: { 美容师: 5, 发型师: 4, 前台: 3 },
  [storedValue]: { 美容师: 3, 发型师: 3, 前台: 2 },
  [typedAmount]: { 美容师: 8, 发型师: 10, 前台: 2 },
}

export async function fillRewards(_call: DemoCall, inside: DemoInside) {
  await inside(async shop => {
    const { tx, store: store_id } = shop
    await saveCommissionSettings(shop, { royalty_method: 2, zd_commission_switch: 1 })
    const items = await tx
      .select({ target_id: product.id, type_data: product.type })
      .from(product)
      .where(and(eq(product.store_id, store_id), isNull(product.deleted_at)))
    const sold = await tx.select({ target_id: card_types.id }).from(card_types).where(eq(card_types.store_id, store_id))
    const cards = sold.map(one => ({ ...one, type_data: card }))
    const whole = [counts, storedValue, typedAmount].map(type_data => ({ target_id: 0, type_data }))
    const rules = await tx
      .insert(commission_rule)
      .values([...items, ...cards, ...whole].map(rule => ({ store_id, ...rule })))
      .returning()
    const jobs = await tx.select().from(job).where(eq(job.store_id, store_id))
    await tx.insert(commission_rule_job).values(
      rules.flatMap(({ id: rule_id, type_data }) =>
        jobs.map(({ id: job_id, name }) => ({
          rule_id,
          job_id,
          radio: String(rates[type_data][name]),
          // Whom a customer asks for by name gets a little more.
          ...(type_data === service && { zd_type: 2, zd_money: '5' }),
        })),
      ),
    )
  })
}
