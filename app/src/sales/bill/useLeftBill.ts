import { jsonText, type JsonText } from '@velmora/contract/wire'
import { useUnfinished } from '@/components/forms/useUnfinished'
import { thisScreen } from '@/platform/screen'
import { screens, type Screen } from '@/platform/stack'
import type { LineStaff } from '@/staff/lineStaff'
import type { Sale } from '../cart/useSale'
import type { SaleLine } from './saleLine'

/** What was entered on a bill beside its lines. */
export interface Noted {
  /** Who served the whole bill. */
  PerformanceList: LineStaff[]
  images: { url: string }[]
  created_at: string
  order_no: string
  remark: string
  car_number: string
}

interface LeftBill {
  list: SaleLine[]
  /** Whether anything was entered since it was opened. */
  changed: boolean
  noted: Noted
}

const carts = new WeakMap<Screen, (bill: LeftBill) => void>()

/** Whether there is a cart beneath a bill's screen: it keeps what was entered. */
export function leaveBill(screen: Screen, bill: LeftBill): boolean {
  const keep = carts.get(screens[screens.indexOf(screen) - 1]!)
  keep?.(JSON.parse(JSON.stringify(bill)) as LeftBill)
  return !!keep
}

const keyOf = ({ id, addons = [] }: SaleLine) => [id, ...addons.map(label => label.id)].join()

/** For the screen of a cart: whoever goes back to it from the bill, to add an item, finds the bill as he has left it. */
export function useLeftBill(work: string, sale: Pick<Sale, 'cart' | 'total'>) {
  let left: LeftBill | undefined
  /** The lines of that bill, as they were in the cart. */
  let billed: SaleLine[] = []
  carts.set(thisScreen(), bill => (left = { ...bill, changed: bill.changed || !!left?.changed }))
  // One item is put back by a tap.
  useUnfinished(work, () => sale.cart.lines.length > 1 || (!!left?.changed && Number(sale.total) > 0))

  /** What is new is served by those who serve the whole bill. */
  function lines(cart: SaleLine[]): SaleLine[] {
    const before = billed
    billed = cart
    if (!left) return cart
    const { list, noted } = left
    const rest = list.map((line, place) => ({ line, number: before[place]?.number }))
    return cart.map(line => {
      const at = rest.findIndex(one => keyOf(one.line) === keyOf(line))
      if (at < 0) return { ...line, staff: noted.PerformanceList }
      const [{ line: after, number }] = rest.splice(at, 1) as [(typeof rest)[number]]
      return {
        ...line,
        staff: after.staff,
        ...(after.typed && { price: after.price, typed: after.typed }),
        // Unless there are more or fewer in the cart now.
        ...(line.number === number && { number: after.number }),
      }
    })
  }

  return {
    lines,
    staff: () => left?.noted.PerformanceList,
    /** Goes along with the bill that is opened. */
    query: (): { noted?: JsonText<Noted> } => (left ? { noted: jsonText(left.noted) } : {}),
  }
}
