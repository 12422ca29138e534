import type { CarCheckoutLine, CarCheckoutQuote, CarCustomPart, CarQuoteRequest } from '@velmora/contract/cars/checkout'
import type { MemberRecord } from '@velmora/contract/members/profile'
import type { QuotedStaff, QuotedUnit } from '@velmora/contract/sales/orders'
import { jsonText, type ApiResponse, type Id } from '@velmora/contract/wire'
import { reactive, shallowRef } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { toast } from '@/platform/feedback'
import { onShow, useAsk, useBackAfter, useScreen } from '@/platform/screen'
import { PrintKind } from '@/printing/receipt/data'
import { usePricing } from '@/sales/bill/usePricing'
import { newOfferChoice, showOffers } from '@/sales/orders/offers'
import { quotedUnit, servedBy, settledUnit } from '@/sales/orders/units'
import { useSettlement } from '@/sales/orders/useSettlement'
import { needsStaff } from '@/staff/lineStaff'

/** What a price is asked with. The editors above the checkout change their part of it, and ask by themselves. */
export interface CarQuestion extends Omit<CarQuoteRequest, 'products' | 'money'> {
  products: (QuotedUnit & { id: Id })[]
  /** Not before the first answer: whoever the car was given to earns by it. */
  money?: { staffs: QuotedStaff[] }
}

export const askPrice = ({ products, money, ...choices }: CarQuestion) =>
  ApiCatalogue.carcommission({ ...choices, products: jsonText(products), ...(money && { money: jsonText(money) }) })

/** What was typed for somebody who earns nothing by the rules stays. */
function withTyped(unit: CarCheckoutLine, before?: CarCheckoutLine): CarCheckoutLine {
  const typed = before?.product_id === unit.product_id ? before.staffs.filter(one => one.typed) : []
  return { ...unit, staffs: unit.staffs.map(one => (Number(one.money) ? one : (typed.find(({ id }) => id === one.id) ?? one))) }
}

/** The bill of a car: what it costs with the offers and cards that are chosen, and its payment. */
export function useCarCheckout(id: Id) {
  const ask = useAsk()
  const { price, prepare, stopWaiting } = usePricing()
  const backAfter = useBackAfter()
  const dealOrder = shallowRef<CarCheckoutQuote>()

  const page = useScreen({
    ...newOfferChoice(),
    orderOBj: {} as Partial<MemberRecord>,
    list: [] as CarCheckoutLine[],
    /** What was written by hand. */
    moneyList: { price: '', old_price: '', staffs: [], use_card: null } as CarCustomPart,
    getInfo,
    /** An editor has asked for the price. */
    getRow({ data }: ApiResponse<CarCheckoutQuote>) {
      stopWaiting()
      showQuote(data)
    },
  })

  /** The order has the lines of this bill, and somebody may be changing it on a screen above. */
  let kept = false
  onShow(() => kept && void getInfo())

  /** Lets the order take over what was changed on its lines, and answers what its form is opened with. */
  async function keep() {
    if (!(await prepare()) || !dealOrder.value) return
    const products = page.list.map(({ product_id, price, typed, staffs }) => ({
      id: product_id!,
      price,
      typed,
      staffs: staffs.map(({ staff_id: id, is_zd, money, typed }) => ({ id, is_zd, money, typed })),
    }))
    const { code, msg } = await ask(ApiCatalogue.carcreate({ id, revision: dealOrder.value.revision, products: jsonText(products) }))
    kept = code >= 0
    if (kept) return { orderId: id, id: page.orderOBj.id }
    toast(msg)
    void getInfo()
  }

  /** 999: cards are decided on afresh, at the prices of the catalogue. */
  function question(mode?: 1 | 999): CarQuestion {
    const { postInfo, use_card, sel_money_reward, list, moneyList } = page
    const begins = mode === 999
    return {
      ...postInfo,
      id,
      use_card,
      money_reward_switch: sel_money_reward ? 1 : 0,
      secend: dealOrder.value && !begins ? 2 : 1,
      products: (kept ? [] : list).map(unit => ({ ...quotedUnit(unit), id: unit.id, ...(begins && { price: unit.old_price, typed: 0 }) })),
      ...(dealOrder.value && { money: { staffs: moneyList.staffs } }),
    }
  }

  async function getInfo(mode?: 1 | 999) {
    const { code, msg, data } = await price(() => askPrice(question(mode)))
    if (code >= 0) return showQuote(data, mode === 999)
    toast(msg)
    backAfter(2000)
  }

  function showQuote(quote: CarCheckoutQuote, begins = false) {
    kept = false
    dealOrder.value = quote
    showOffers(page, quote)
    page.orderOBj = quote.user
    page.list = begins ? quote.products.map((unit, place) => withTyped(unit, page.list[place])) : quote.products
    page.moneyList = quote.money
  }

  /** The items, and what was written by hand, need somebody each where the store wants that. */
  function hasStaff(): boolean {
    const { list, moneyList } = page
    const parts = [list, moneyList.old_price ? [moneyList] : []]
    return !needsStaff() || parts.every(part => !part.length || part.some(({ staffs }) => staffs.length))
  }

  const byCard = () => [...page.list, page.moneyList].some(({ use_card }) => use_card)

  const bill = useSettlement({
    member: () => page.orderOBj,
    use_card: () => (byCard() ? 1 : 0),
    byCard,
    left: () => dealOrder.value?.real_collect ?? '0.00',
    prepare: async () => {
      if (!(await prepare())) return false
      const missing = !dealOrder.value ? '网速慢请稍候~' : !hasStaff() && '请选择员工'
      if (missing) toast(missing)
      return !missing
    },
    book: (payment, options) =>
      ApiCatalogue.carpayment(
        {
          ...page.postInfo,
          ...payment,
          id,
          money_reward_switch: page.sel_money_reward ? 1 : 0,
          products: jsonText(page.list.map(unit => ({ ...settledUnit(unit), id: unit.id }))),
          money: jsonText({
            staffs: page.moneyList.staffs.map(servedBy),
            use_card_id: page.moneyList.use_card?.id ?? '',
            old_price: page.moneyList.old_price || '0.00',
          }),
        },
        options,
      ),
    receipt: PrintKind.carOrder,
    changed: () => void getInfo(),
  })
  void getInfo()

  return reactive({
    page,
    bill,
    question,
    dealOrder,
    keep,
    turnCards() {
      page.use_card = page.use_card ? 0 : 1
      void getInfo(999)
    },
    reward(on: boolean) {
      page.sel_money_reward = on
      void getInfo()
    },
  })
}
