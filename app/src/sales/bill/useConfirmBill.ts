import type { HeldForm } from '@velmora/contract/sales/held'
import type { Id } from '@velmora/contract/wire'
import { ref } from 'vue'
import { toast } from '@/platform/feedback'
import { useScreen } from '@/platform/screen'
import { storage } from '@/platform/storage'
import { withEarned, type LineStaff } from '@/staff/lineStaff'
import { useCommission } from '@/staff/useCommission'
import { holdOrderMixin } from './holdOrder'
import { heldLines, heldStaff, serveAll, type SaleLine } from './saleLine'

/** What a bill is opened with. Lists travel as JSON text. */
export type BillQuery = {
  products?: string
  car_number?: string
  /** The held bill that is taken up, with its remark, its order number and, where it has no lines, its staff. */
  stashId?: Id
  remark?: string
  order_no?: string
  proType?: number
  PerformanceList?: string
}

interface Kind {
  /** What the employees of these lines are to be rewarded for. */
  bill: (lines: SaleLine[]) => Parameters<ReturnType<typeof useCommission>>[0]
  /** What a held bill keeps of this one besides lines, staff and texts. */
  held: () => Partial<HeldForm>
}

/** What the cashier says of a bill before it is paid, whatever pays it. Goes with `ConfirmBill`. */
export function useConfirmBill(query: BillQuery, { bill, held }: Kind) {
  const commission = useCommission()
  const { holding, orderquest } = holdOrderMixin()
  /** The note of a held bill. */
  const note = ref('')

  const page = useScreen({
    list: JSON.parse(query.products || '[]') as SaleLine[],
    /** Who served the whole bill. */
    PerformanceList: JSON.parse((query.proType && query.PerformanceList) || '[]') as LineStaff[],
    images: [] as { url: string }[],
    /** Empty until somebody chooses another time than that at which the bill is paid. */
    created_at: '',
    order_no: query.order_no ?? '',
    remark: query.remark ?? '',
    getorder,
    earn,
    hasStaff,
    hold,
    holding,
    note,
  })

  /** Puts those who served the whole bill on every line. */
  function getorder(dropped?: LineStaff[]) {
    serveAll(page.list, page.PerformanceList, dropped)
    void earn()
  }

  /** Asks what everybody earns by now. */
  async function earn() {
    if (!page.list.some(line => line.staff.length)) return
    const earned = await commission(bill(page.list))
    page.list.forEach((line, place) => (line.staff = withEarned(line.staff, earned?.[place])))
  }

  /** Whether the bill names its staff, where the store wants that. */
  function hasStaff(): boolean {
    const named = page.list.length ? page.list.some(line => line.staff.length) : page.PerformanceList.length
    if (named || !storage.get('commission_staff_open')) return true
    toast('请选择员工')
    return false
  }

  function hold() {
    void orderquest({
      id: query.stashId,
      car_number: query.car_number,
      remark: note.value,
      order_remark: page.remark,
      order_no: page.order_no,
      ...(page.list.length ? { type: 1, products: heldLines(page.list) } : { type: 2, staffs: heldStaff(page.PerformanceList) }),
      ...held(),
    })
  }

  // Whoever is signed in as an employee serves his own bills.
  const me = storage.get('tokenInfoStaffId')
  if (me) {
    page.PerformanceList = [{ ...me, is_zd: 0, money: 0 }]
    getorder()
  }
  return page
}

export type ConfirmedBill = ReturnType<typeof useConfirmBill>
