// The store's switches for commissions, as their screen reads and saves them.
import type { RuleCalls } from '@velmora/contract/staff/rules'
import { z } from 'zod'
import { calls } from '../../platform/http/calls'
import { flag, oneOrTwo } from '../../platform/input'
import { commissionSettings, saveCommissionSettings } from '../settings'

const switches = z
  .object({
    goods_number_switch: flag,
    royalty_method: oneOrTwo,
    fkk_switch: flag,
    zd_commission_switch: flag,
    self_add_commission: flag,
    staff_switch: flag,
    royalty_method_cck: flag,
  })
  .partial()

export default calls<Pick<RuleCalls, '/commissionSet/info' | '/commissionSet/save'>>({
  '/commissionSet/info': { right: 'commissionSetting', run: async shop => ({ info: await commissionSettings(shop) }) },
  '/commissionSet/save': {
    writes: true,
    right: 'commissionSetting',
    done: '设置成功',
    input: switches,
    run: async (shop, sent) => {
      await saveCommissionSettings(shop, sent)
      return null
    },
  },
})
