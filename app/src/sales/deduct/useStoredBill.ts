import type { StoredValueQuote } from '@velmora/contract/sales/quotes'
import { reactive } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { toast } from '@/platform/feedback'
import { offer, useBackAfter } from '@/platform/screen'
import { quotedLines } from '@/sales/bill/saleLine'
import type { ConfirmedBill } from '@/sales/bill/useConfirmBill'
import { usePricing } from '@/sales/bill/usePricing'
import { noneWanted } from '@/sales/offers/choice'
import { choiceOf, type StoredBillInfo, type StoredBillQuestion } from './storedBill'

/** Once a bill has been priced, coupons and reward money are used only if they are in use, or chosen. */
const infoOf = (quote: StoredValueQuote): StoredBillInfo => ({
  ...quote,
  coupon_full_minus_use_id: quote.coupon_full_minus_use_id || (quote.coupon_discount_use_id ? '' : noneWanted),
  money_reward_switch: Number(quote.money_reward) > 0,
})

/** What a bill costs, how much of that stored value pays, and which offers lower it. `asked`: the question of its first price. */
export function useStoredBill(bill: ConfirmedBill, asked: StoredBillQuestion, first: StoredValueQuote) {
  const { price, prepare, stopWaiting } = usePricing()
  const backAfter = useBackAfter()

  const stored = reactive({
    page: offer({ geiinfo, usersrecord }, bill),
    info: infoOf(first),
    /** What its price is asked for, but for the offers. */
    question: (): StoredBillQuestion => ({ ...asked, calculate: undefined, products: quotedLines(bill.list) }),
    geiinfo,
    usersrecord,
    prepare,
  })

  function geiinfo(quote: StoredValueQuote) {
    stopWaiting()
    stored.info = infoOf(quote)
    const repriced = bill.list.filter((line, place) => {
      const { price = line.price, old_price } = quote.all_product[place] ?? {}
      if (price === line.price) return false
      return Object.assign(line, { price, old_price })
    })
    if (repriced.length) void bill.updateCommissions()
  }

  /** After a change of a line, or of what lowers the bill. A bill that has no price any more is made out anew from its cart. */
  async function usersrecord() {
    void bill.updateCommissions()
    const { code, msg, data } = await price(() => ApiCatalogue.usersrecordenough({ ...stored.question(), ...choiceOf(stored.info) }))
    if (code >= 0) return geiinfo(data.data)
    toast(msg)
    backAfter(1500)
  }

  return stored
}

export type StoredBill = ReturnType<typeof useStoredBill>
