// The bill that stored value pays, and what it says to the pickers of its offers.
import type { OfferChoice } from '@velmora/contract/sales/bill'
import type { StoredValueQuote } from '@velmora/contract/sales/quotes'
import type { Id } from '@velmora/contract/wire'
import { ApiCatalogue } from '@/api/catalogue'
import { screenBeneath, useAsk, useBusy, useQuery, type Pickers } from '@/platform/screen'
import { back } from '@/platform/stack'

export type StoredBillQuestion = Parameters<typeof ApiCatalogue.usersrecordenough>[0]

/** The price of the bill, with the offers in use. */
export type StoredBillInfo = StoredValueQuote & { money_reward_switch: boolean }

/** Whose stored value pays: the balance, unless a card is named. */
export interface Purse {
  users_id: Id
  users_card_id: Id | null
  /** The card with its own discount, as it was sold. */
  card_id?: Id
}

export const choiceOf = (info: StoredBillInfo): OfferChoice => ({
  coupon_discount_id: info.coupon_discount_use_id,
  coupon_full_minus_id: info.coupon_full_minus_use_id,
  full_minus_id: info.full_minus_use_id,
  money_reward_switch: info.money_reward_switch ? 1 : 0,
})

/** A screen that chooses an offer: the bill is priced with it before the screen goes back. */
export function useOfferChoice<Path extends keyof Pickers>() {
  const { infoIds = '{}', obj = '{}' } = useQuery<{ infoIds: string; obj: string }>()
  const host = screenBeneath<Path>() as { geiinfo?(quote: StoredValueQuote): void }
  const ask = useAsk()
  const { busy, once } = useBusy()
  const choose = once(async (choice: OfferChoice) => {
    const before = choiceOf(JSON.parse(infoIds) as StoredBillInfo)
    const quote = await ask.data(ApiCatalogue.usersrecordenough({ ...(JSON.parse(obj) as StoredBillQuestion), ...before, ...choice }))
    if (!quote) return
    host.geiinfo?.(quote.data)
    back()
  })
  return { busy, choose }
}
