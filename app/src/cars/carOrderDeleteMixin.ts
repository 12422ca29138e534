import type { Flag, Id } from '@velmora/contract/wire'
import { ApiCatalogue } from '@/api/catalogue'
import { confirmed } from '@/platform/dialogs'
import { toast } from '@/platform/feedback'
import { thisScreen, useAsk, useBackAfter, useBusy } from '@/platform/screen'
import { screens } from '@/platform/stack'

/**
 * "删除订单" on the screens of an order: asks, deletes it and goes back.
 *
 *   const addright = carOrderDeleteMixin(orderId)
 *
 *   <template #right><button type="button" @click="addright()">删除订单</button></template>
 *
 * Where it is shown as unpaid, it is kept if somebody else has settled it.
 */
export function carOrderDeleteMixin(id: Id, unpaid: Flag = 1) {
  const screen = thisScreen()
  const ask = useAsk()
  const backAfter = useBackAfter()
  return useBusy().once(async (question: string = '是否确定删除订单？') => {
    if (!(await confirmed(question, '警告', '确定')) || !(await ask.done(ApiCatalogue.cardelete({ id, unpaid })))) return
    toast('删除成功')
    // There is nothing left to be saved, nor to be seen on its other screens beneath.
    screen.mayLeave = undefined
    backAfter(1000, screens.length - screens.findIndex(({ query }) => Number(query.orderId) === Number(id)))
  })
}
