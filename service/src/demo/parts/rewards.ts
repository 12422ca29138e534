// What the demo shop's staff earn, position by position.
import { and, eq, isNull } from 'drizzle-orm'
import type { DemoCall, DemoInside } from '..'
import { card_types } from '../../cards/schema'
import { product } from '../../items/schema'
import { commission_rule, commission_rule_job, job } from '../../staff/schema'
import { saveCommissionSettings } from '../../staff/settings'

/** In percent: of goods, services, cards, counts and stored value topped up, typed amounts. */
const rates: Record<string, number[]> = { 美容师: [8, 12, 5, 5, 3, 8], 发型师: [8, 15, 4, 4, 3, 10], 前台: [5, 3, 3, 3, 2, 2] }

export async function fillRewards(_call: DemoCall, inside: DemoInside) {
  await inside(async shop => {
    const { tx, store: store_id } = shop
    await saveCommissionSettings(shop, { royalty_method: 2, zd_commission_switch: 1 })
    const items = await tx
      .select({ target_id: product.id, type_data: product.type })
      .from(product)
      .where(and(eq(product.store_id, store_id), isNull(product.deleted_at)))
    const cards = await tx.select({ target_id: card_types.id }).from(card_types).where(eq(card_types.store_id, store_id))
    const whole = [4, 5, 6].map(type_data => ({ target_id: 0, type_data }))
    const rules = await tx
      .insert(commission_rule)
      .values([...items, ...cards.map(card => ({ ...card, type_data: 3 })), ...whole].map(rule => ({ store_id, ...rule })))
      .returning()
    const jobs = await tx.select().from(job).where(eq(job.store_id, store_id))
    await tx.insert(commission_rule_job).values(
      rules.flatMap(({ id: rule_id, type_data }) =>
        jobs.map(({ id: job_id, name }) => ({
          rule_id,
          job_id,
          radio: String(rates[name]![type_data - 1]),
          // Whom a customer asks for by name gets a little more.
          ...(type_data === 2 && { zd_type: 2, zd_money: '5' }),
        })),
      ),
    )
  })
}
