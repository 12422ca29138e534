import type { Calls } from '@velmora/contract'
import type { ServedLine } from '@velmora/contract/sales/commission'
import { jsonText, type Id, type JsonText, type Money } from '@velmora/contract/wire'
import { ApiCatalogue } from '@/api/catalogue'
import { useAsk } from '@/platform/screen'
import { storage } from '@/platform/storage'
import { sentStaff, type LineStaff } from './lineStaff'

type Sent = Partial<Calls['/productSet/goodsInfo']['sent']> & Pick<Calls['/productSet/goodsInfo']['sent'], 'type'>

/** What staff would earn with a bill as it stands: the employees of each line, with their amounts. Nothing when the service refuses; a newer question overtakes this one, which then has no answer. */
export function useCommission() {
  const ask = useAsk()
  let latest = 0
  return async function commission(bill: Sent): Promise<LineStaff[][] | undefined> {
    const request = ++latest
    const { code, data } = await ask.patiently(
      () => ApiCatalogue.productSetgoodsInfo({ users_id: null, card_id: null, ...bill }),
      () => request === latest,
    )
    return code >= 0 ? data.map(line => line.staff) : undefined
  }
}

interface Served {
  id: Id
  number: number | string
  price: Money
  old_price?: Money
  addons?: { id: Id }[]
  staff: LineStaff[]
}

/** Commissions go by the list price or by what is charged, as the store has settled. */
export const commissionBasis = ({ price, old_price }: Pick<Served, 'price' | 'old_price'>) =>
  (storage.get('royalty_method') === 1 ? old_price : price) || '0'

export const servedLines = (lines: Served[]): JsonText<ServedLine[]> =>
  jsonText(
    lines.map(line => ({
      product_id: line.id,
      number: Number(line.number),
      price: commissionBasis(line),
      charged: line.price || '0',
      addons: (line.addons ?? []).map(({ id }) => id),
      staff: sentStaff(line.staff),
    })),
  )

/** The same where the price that is charged counts, whatever the store has settled. */
export const chargedLines = (lines: Served[]) => servedLines(lines.map(line => ({ ...line, old_price: line.price })))
