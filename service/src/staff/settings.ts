// How commissions are reckoned: the switches of the store, or of the head store with which it shares them.
import type { CommissionSettings } from '@velmora/contract/staff/rules'
import { and, eq } from 'drizzle-orm'
import { placeholder, prepared } from '../platform/database/prepared'
import { settingsStore } from '../platform/database/visible'
import { settings } from '../platform/schema'
import { saveSetting } from '../platform/settings'
import type { Shop } from '../platform/shop'

export type { CommissionSettings }

const start: CommissionSettings = {
  goods_number_switch: 0,
  royalty_method: 1,
  fkk_switch: 0,
  zd_commission_switch: 0,
  self_add_commission: 0,
  staff_switch: 0,
  royalty_method_cck: 0,
}

const key = 'commission_set'

const saved = prepared(tx =>
  tx
    .select({ value: settings.value })
    .from(settings)
    .where(and(eq(settings.key, key), eq(settings.store_id, settingsStore({ tx, store: placeholder('store') }, 'commission'))))
    .prepare('commission_settings'),
)

export async function commissionSettings({ tx, store }: Pick<Shop, 'tx' | 'store'>): Promise<CommissionSettings> {
  const [found] = await saved(tx, { store })
  return { ...start, ...(found?.value as Partial<CommissionSettings> | undefined) }
}

export async function saveCommissionSettings(shop: Shop, changes: Partial<CommissionSettings>) {
  const [store] = await settingsStore(shop, 'commission')
  await saveSetting({ tx: shop.tx, store: store!.id }, key, changes)
}
