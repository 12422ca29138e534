import type { Booked } from '@velmora/contract/sales/checkouts'
import { ApiCatalogue } from '@/api/catalogue'
import { showLoading, toast } from '@/platform/feedback'
import { thisScreen, useAsk, useTimers } from '@/platform/screen'
import { depthOf } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { bucklepop } from '@/printing/bucklepop'
import { askRetry, printReceipt } from './printReceipt'
import type { PrintKind } from './receipt/data'

/**
 * Ends a checkout whose bill has been booked, with its receipt if one is wanted.
 *
 *   const finish = useFinishSale(PrintKind.walkIn)
 *   const collect = useCollect({ booked: finish, print: finish.print, … })
 */
export function useFinishSale(kind: PrintKind, done = '消费成功') {
  const screen = thisScreen()
  const ask = useAsk()
  const { after } = useTimers()
  const print = printReceipt()

  /** Home, or to the member on whose page a deduction began. */
  function leave() {
    screen.mayLeave = undefined
    const steps = storage.get('userTypeSkip') === 1 ? depthOf('/pages/tabbar/home/MemberConsumption/MemberDetails') : 0
    if (steps > 0) bucklepop(99, steps)
    else bucklepop(1)
  }

  async function finish({ id }: Booked) {
    // The cart beneath has been sold: there is no way back to it.
    screen.mayLeave = async () => (leave(), false)
    // Also before the receipt, which may never come: nobody rings up the same again.
    toast(done, 1500)
    if (!print.print_ticket) return void after(1500, leave)
    showLoading('正在配置打印机')
    for (;;) {
      const { code, msg, data } = await ask(ApiCatalogue.loginfoPc({ id }))
      if (code >= 0) return print.showPrint(data, kind, data.user.id ? data.user : undefined)
      toast(msg)
      if (!(await askRetry())) return leave()
    }
  }
  return Object.assign(finish, { print })
}
