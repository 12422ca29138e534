import type { MemberRecord } from '@velmora/contract/members/profile'
import type { Id } from '@velmora/contract/wire'
import Decimal from 'decimal.js'
import { computed, ref } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { onShow, useAsk } from '@/platform/screen'

/** What a member gained in all, what of it is gone, and what is left: read anew with each show. */
export function useMemberFigures(id: Id, total: 'total_integral' | 'total_reward', left: 'integral' | 'money_reward', places: number) {
  const user = ref<Pick<MemberRecord, typeof total | typeof left>>()
  const ask = useAsk()
  onShow(async () => {
    const { code, data } = await ask(ApiCatalogue.usersinfo({ id }))
    if (code === 0) user.value = data.user
  })
  return computed(() => {
    if (!user.value) return { all: '--', used: '--', rest: '--' }
    const all = new Decimal(user.value[total])
    const rest = new Decimal(user.value[left])
    return { all: all.toFixed(places), used: all.minus(rest).toFixed(places), rest: rest.toFixed(places) }
  })
}
