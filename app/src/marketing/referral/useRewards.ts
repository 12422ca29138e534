import { reactive } from 'vue'
import { useUnfinished } from '@/components/forms/useUnfinished'
import { screenBeneath, useQuery } from '@/platform/screen'
import { back } from '@/platform/stack'
import { isTyped, rewardValues, type ReferralSet, type TypedReward } from './referralForm'

/** The set whose rewards are edited on a screen above its form. */
export interface RewardsHost {
  set: Pick<ReferralSet, 'product_sets' | 'card_sets'>
}

/** How a reward is reckoned. */
export const rewardTypes: Record<string, 1 | 2> = { 按比例: 1, 按固定金额: 2 }

/** What each item (`product_sets`) or card type earns a referrer, or with `level` 2 whoever brought him. The form gets it all at once. */
export function useRewards(list: 'product_sets' | 'card_sets') {
  const level = Number(useQuery<{ level: 1 | 2 }>().level) === 2 ? 2 : 1
  const { set } = screenBeneath<'/pages/tabbar/home/Marketingfission/setParameters/product'>()
  const rewards: TypedReward[] = (set?.[list] ?? []).map(reward => ({ ...reward }))
  const rows = new Map<number, TypedReward>()
  let typedNow = false
  const finished = useUnfinished('设置奖励', () => typedNow)

  /** The row as it stands: no reward shows as an empty field. */
  function rewardOf(data_id: number): TypedReward {
    if (!rows.has(data_id)) {
      const known = rewards.find(reward => reward.data_id === data_id)
      const values = rewardValues.filter(name => isTyped(known?.[name])).map(name => [name, known![name]])
      rows.set(data_id, reactive({ data_id, type: known?.type ?? 2, ...Object.fromEntries(values) }))
    }
    return rows.get(data_id)!
  }

  return {
    of: rewardOf,
    /** The field in which it is typed. It earns something once an amount has been. */
    field(data_id: number) {
      const row = rewardOf(data_id)
      const value = `ref_${level}_${row.type === 1 ? 'percent' : 'money'}` as const
      return {
        modelValue: row[value] ?? '',
        ...(row.type === 1 ? { placeholder: '请输入比例', unit: '%' } : { placeholder: '请输入金额', unit: '元' }),
        decimals: 2,
        'onUpdate:modelValue'(typed: string | number) {
          row[value] = typed
          typedNow = true
          const place = rewards.findIndex(reward => reward.data_id === data_id)
          const earns = rewardValues.some(name => isTyped(row[name])) ? [{ ...row }] : []
          rewards.splice(place < 0 ? rewards.length : place, place < 0 ? 0 : 1, ...earns)
        },
      }
    },
    done() {
      if (set) set[list] = rewards
      finished()
      back()
    },
  }
}
