import type { MemberRecord } from '@velmora/contract/members/profile'
import { jsonText, type Money } from '@velmora/contract/wire'
import { ApiCatalogue } from '@/api/catalogue'
import { totalOf } from '@/items/choose/useCart'
import { useAsk } from '@/platform/screen'
import { openWhen, type Params } from '@/platform/stack'
import { sentStaff, withEarnings, type LineStaff } from '@/staff/lineStaff'
import { commissionBasis, servedLines, useCommission } from '@/staff/useCommission'
import { quotedLines, type SaleLine } from './saleLine'

interface Sale {
  user?: Partial<MemberRecord> | null
  /** Without lines, an amount is sold, and `staff` served. */
  lines: SaleLine[]
  money: Money
  staff?: LineStaff[]
}

/** Opens the bill of a sale that no card pays; answers whether it is there. `extra` goes along with the price. */
export function useBillOf() {
  const ask = useAsk()
  const commission = useCommission()

  /** Those who serve, with what they earn. */
  async function withCommission(lines: SaleLine[]): Promise<SaleLine[]> {
    if (!lines.some(({ staff }) => staff.length)) return lines
    const earned = await commission({ type: 'fkk', products: servedLines(lines) })
    return lines.map((line, place) => ({ ...line, staff: withEarnings(line.staff, earned?.[place]) }))
  }

  async function staffOf({ money, staff = [] }: Sale): Promise<Params> {
    if (!staff.length) return {}
    const [earned = staff] = (await commission({ type: 'zd', money: jsonText({ price: money, number: 1, staff: sentStaff(staff) }) })) ?? []
    return { proType: 2, PerformanceList: jsonText(earned) }
  }

  async function walkIn(sale: Sale): Promise<Params | undefined> {
    const money = sale.lines.length ? totalOf(sale.lines) : sale.money
    const data = await ask.data(ApiCatalogue.recordconsumefastdiscount({ money }))
    if (!data) return
    const sold = sale.lines.length ? { products: jsonText(await withCommission(sale.lines)) } : await staffOf(sale)
    return { item: jsonText(data), money, ...sold }
  }

  async function member(user: Partial<MemberRecord>, sale: Sale): Promise<Params | undefined> {
    const users_id = user.id!
    const { lines } = sale
    const data = await ask.data(
      ApiCatalogue.consumealldiscount({
        users_id,
        calculate: 1,
        ...(lines.length ? { products: quotedLines(lines) } : { money: sale.money }),
      }),
    )
    if (!data) return
    const item = data.data
    const priced = item.product.map((line, place): SaleLine => ({ ...line, staff: lines[place]?.staff ?? [] }))
    const products = jsonText(await withCommission(priced))
    const sold = lines.length
      ? { products, productsaagweg: products }
      : await staffOf({ ...sale, money: commissionBasis({ price: item.level_price, old_price: item.old_total }) })
    return { orderOBj: jsonText(user), users_id, item: jsonText(item), money: item.old_total, ...sold }
  }

  return (sale: Sale, extra: Params): Promise<boolean> => {
    const { user } = sale
    const params = user?.id ? member(user, sale) : walkIn(sale)
    return openWhen(
      `/pages/tabbar/home/Individualconsumption/indCommodityCheckoutew_file${user?.id ? 'to' : ''}`,
      params.then(found => found && { ...found, ...extra }),
    )
  }
}
