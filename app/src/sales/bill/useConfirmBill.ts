import { IndustryId } from '@velmora/contract/codes'
import type { MemberRecord } from '@velmora/contract/members/profile'
import type { HeldForm } from '@velmora/contract/sales/held'
import { jsonText, type Id, type Money } from '@velmora/contract/wire'
import { onUnmounted, ref } from 'vue'
import { useUnfinished } from '@/components/forms/useUnfinished'
import { platesOf } from '@/members/form/vehicle'
import { toast } from '@/platform/feedback'
import { onScan } from '@/platform/phone/scanner'
import { screenBeneath, useScreen } from '@/platform/screen'
import { isTrade } from '@/platform/trade'
import { needsStaff, signedInStaff, withEarnings, type LineStaff } from '@/staff/lineStaff'
import { commissionBasis, useCommission } from '@/staff/useCommission'
import { holdOrderMixin } from './holdOrder'
import { heldLines, heldStaff, sentLines, serveAll, staffOfBill, staffOfLines, type SaleLine } from './saleLine'

/** What a bill is opened with. Lists travel as JSON text. */
export type BillQuery = {
  products?: string
  car_number?: string
  /** The held bill that is taken up, with its note, its remark, its order number and, where it has no lines, its staff. */
  stashId?: Id
  note?: string
  remark?: string
  order_no?: string
  /** The deposits that were to come off it. */
  deposits?: string
  proType?: number
  PerformanceList?: string
}

interface Kind {
  /** What the employees of these lines are to be rewarded for. */
  bill: (lines: SaleLine[]) => Parameters<ReturnType<typeof useCommission>>[0]
  /** What a held bill keeps of this one besides lines, staff and texts. */
  held?: () => Partial<HeldForm>
  /** Whose bill it is: he stands above it, and in car care it names his vehicle. */
  member?: MemberRecord
  /** Staff are only those whom somebody names: whoever is signed in does not serve it by himself, and whoever is on a line stays there as he is. */
  onlyNamed?: boolean
}

/** What the cashier says of a bill before it is paid, whatever pays it. Goes with `ConfirmBill`. */
export function useConfirmBill(query: BillQuery, { bill, held, member, onlyNamed = false }: Kind) {
  const commission = useCommission()
  const { holding, orderquest } = holdOrderMixin()
  /** The note of a held bill. */
  const note = ref(query.note ?? '')
  const plates = platesOf(member, query.car_number)
  /** The cart that it was made of, which keeps what is entered here for whoever goes back to add an item. */
  const cart = screenBeneath<'/pages/tabbar/home/Individualconsumption/indCommodityCheckoutew_file'>()

  const page = useScreen({
    member,
    plates,
    /** The one that was chosen before, or the only one. */
    car_number: query.car_number || (plates.length === 1 ? plates[0]! : ''),
    list: JSON.parse(query.products || '[]') as SaleLine[],
    /** Who served the whole bill. */
    PerformanceList: JSON.parse((query.proType && query.PerformanceList) || '[]') as LineStaff[],
    images: [] as { url: string }[],
    /** Empty until somebody chooses another time than that at which the bill is paid. */
    created_at: '',
    order_no: query.order_no ?? '',
    remark: query.remark ?? '',
    /** What the cashier takes off by hand. */
    discount: '',
    /** Ticked, where no member pays. */
    deposits: JSON.parse(query.deposits || '[]') as Id[],
    getorder,
    updateCommissions,
    hasStaff,
    saleBody,
    hold,
    holding,
    note,
    changed,
  })

  /** Puts those who served the whole bill on every line. */
  function getorder(dropped?: LineStaff[]) {
    serveAll(page.list, page.PerformanceList, dropped, onlyNamed)
    void updateCommissions()
  }

  /** Asks what everybody earns by now. */
  async function updateCommissions() {
    if (!page.list.some(line => line.staff.length)) return
    const earned = await commission(bill(page.list))
    page.list.forEach((line, place) => (line.staff = withEarnings(line.staff, earned?.[place])))
  }

  /** Whether the bill names its staff, where the store wants that. */
  function hasStaff(): boolean {
    const named = page.list.length ? page.list.some(line => line.staff.length) : page.PerformanceList.length
    if (named || !needsStaff()) return true
    toast('请选择员工')
    return false
  }

  /** What is posted of it. Without lines, `money` is sold. */
  function saleBody(money: Money) {
    const { list, PerformanceList, images, remark, order_no, created_at, car_number } = page
    return {
      products: sentLines(list),
      ...(list.length
        ? { staff_arr: staffOfLines(list, member && commissionBasis) }
        : { money, staff_arr_all: staffOfBill(PerformanceList) }),
      remark,
      order_no,
      created_at,
      stash_id: query.stashId,
      images: images.map(({ url }) => url).join(','),
      ...(member && isTrade(IndustryId.carCare) && { car_number }),
    }
  }

  function hold() {
    void orderquest({
      id: query.stashId,
      user_id: member?.id,
      car_number: page.car_number,
      remark: note.value,
      order_remark: page.remark,
      order_no: page.order_no,
      deposits: jsonText(page.deposits),
      ...(page.list.length ? { type: 1, products: heldLines(page.list) } : { type: 2, staffs: heldStaff(page.PerformanceList) }),
      ...held?.(),
    })
  }

  const { left } = cart
  const me = signedInStaff()
  /** A held bill may name who served it: whoever takes it up did not, or is named there already. */
  const served = [page.PerformanceList, ...page.list.map(({ staff }) => staff)].some(staff => staff.length)
  if (left) {
    const { PerformanceList, images, created_at, order_no, remark, discount, deposits, car_number } = left
    Object.assign(
      page,
      { PerformanceList, images, created_at, order_no, remark, discount, deposits },
      left.member?.id === member?.id && { car_number },
    )
    void updateCommissions()
  } else if (me.length && !onlyNamed && !served) {
    page.PerformanceList = me
    getorder()
  }

  /** What was entered here. */
  const work = () => {
    const { remark, order_no, images, created_at, discount, PerformanceList, list } = page
    const served = [PerformanceList, ...list.map(({ staff }) => staff)].map(staff => staff.map(({ id }) => id))
    return JSON.stringify([remark, order_no, images, created_at, discount, served, list.map(({ typed, number }) => [typed, number])])
  }
  const opened = work()
  const changedBefore = !!left?.changed()
  function changed(): boolean {
    return changedBefore || work() !== opened
  }

  useUnfinished('账单', () => !cart.keepBill && changed())
  onUnmounted(() => cart.keepBill?.(page))
  // A code would be lost unheard here, or end in an amount.
  onScan(() => toast(cart.keepBill ? '加商品请返回后再扫' : '这单不能再加商品，请另开一单'))
  return page
}

export type ConfirmedBill = ReturnType<typeof useConfirmBill>
