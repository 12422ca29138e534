import type { Id } from '@velmora/contract/wire'
import { useUnfinished } from '@/components/forms/useUnfinished'
import { countOf } from '@/items/choose/useCart'
import { offer } from '@/platform/screen'
import type { LineStaff } from '@/staff/lineStaff'
import type { Sale } from '../cart/useSale'
import { saleLines, type SaleLine } from './saleLine'

/** A bill as somebody has left it. */
interface LeftBill {
  member?: { id: Id }
  list: SaleLine[]
  /** Who served the whole bill. */
  PerformanceList: LineStaff[]
  images: { url: string }[]
  created_at: string
  order_no: string
  remark: string
  discount: string
  /** Ticked, where no member pays. */
  deposits: Id[]
  car_number: string
  /** Whether anything was entered on it. */
  changed: () => boolean
}

declare module '@/platform/screen' {
  interface Pickers {
    /** A bill that was made of a cart. */
    '/pages/tabbar/home/Individualconsumption/indCommodityCheckoutew_file': { left: LeftBill; keepBill: (bill: LeftBill) => void }
  }
}

const keyOf = ({ id, addons = [] }: Pick<SaleLine, 'id' | 'addons'>) => [id, ...addons.map(label => label.id)].join()

/** For the screen of a cart: whoever goes back to it from the bill, to add an item, finds both as he has left them. Answers what makes the lines of the next bill. */
export function useLeftBill(work: string, sale: Pick<Sale, 'cart' | 'total' | 'reprice'>) {
  const { cart } = sale
  const page = offer({ left: undefined as LeftBill | undefined, keepBill })

  /** What a line of the cart was on the bill: one line, or one for each unit. */
  const billed = (line: Pick<SaleLine, 'id' | 'addons'>) => page.left?.list.filter(one => keyOf(one) === keyOf(line)) ?? []

  function keepBill(bill: LeftBill) {
    page.left = bill
    for (const line of cart.lines) {
      const lines = billed(line)
      sale.reprice(line, lines[0]?.old_price ?? line.price)
      cart.set(line, countOf(lines))
    }
  }

  // Whoever empties the cart begins with another customer.
  const { clear } = cart
  cart.clear = () => {
    clear()
    page.left = undefined
  }

  // One item is put back by a tap.
  useUnfinished(work, () => cart.lines.length > 1 || (!!page.left?.changed() && Number(sale.total) > 0))

  return (split?: boolean): SaleLine[] => {
    let unit = 0
    return saleLines(cart.lines, split).map((line, place, all) => {
      unit = place && keyOf(all[place - 1]!) === keyOf(line) ? unit + 1 : 0
      const lines = billed(line)
      // What is new is served by those who serve the whole bill.
      const before: Partial<SaleLine> = lines[unit] ?? lines.at(-1) ?? { staff: page.left?.PerformanceList }
      return { ...line, staff: before.staff ?? [], ...(before.typed && { price: before.price, typed: 1 }) }
    })
  }
}
