// How commissions are reckoned: the store's own switches.
import type { CommissionSettings } from '@velmora/contract/staff/rules'
import { readSetting, saveSetting } from '../platform/settings'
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

export const commissionSettings = (shop: Pick<Shop, 'tx' | 'store'>) => readSetting(shop, 'commission_set', start)
export const saveCommissionSettings = (shop: Shop, changes: Partial<CommissionSettings>) =>
  saveSetting(shop, 'commission_set', { ...changes })
