import type { Calls } from '@velmora/contract'
import type { ServedLine } from '@velmora/contract/sales'
import { ApiResultCode, jsonText, type Id, type JsonText, type Money } from '@velmora/contract/wire'
import { ApiCatalogue } from '@/api/catalogue'
import { storage } from '@/platform/storage'
import { useAsk, useTimers } from '@/platform/screen'
import { sentStaff, type LineStaff } from './lineStaff'

type Sent = Partial<Calls['/productSet/goodsInfo']['sent']> & Pick<Calls['/productSet/goodsInfo']['sent'], 'type'>

/** What staff would earn with a bill as it stands: the employees of each line, with their amounts. Nothing when a newer question has overtaken this one, or when the service refuses. */
export function useCommission() {
  const ask = useAsk()
  const { after } = useTimers()
  let latest = 0
  return async function commission(bill: Sent): Promise<LineStaff[][] | undefined> {
    const asked = ++latest
    while (asked === latest) {
      const { code, data } = await ask(ApiCatalogue.productSetgoodsInfo({ users_id: null, card_id: null, ...bill }))
      if (asked !== latest) return
      if (code !== ApiResultCode.transport) return code >= 0 ? data.map(line => line.staff) : undefined
      await new Promise<void>(resolve => after(1000, resolve))
    }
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
const basis = ({ price, old_price }: Pick<Served, 'price' | 'old_price'>) => (storage.get('royalty_method') === 1 ? old_price : price) || '0'

export const servedLines = (lines: Served[]): JsonText<ServedLine[]> =>
  jsonText(lines.map(line => ({ product_id: line.id, number: Number(line.number), price: basis(line), addons: (line.addons ?? []).map(({ id }) => id), staff: sentStaff(line.staff) })))
