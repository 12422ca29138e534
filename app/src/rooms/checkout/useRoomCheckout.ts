import type { MemberCard } from '@velmora/contract/members/cards'
import type { MemberRecord } from '@velmora/contract/members/profile'
import type { BoxCardSlot, PricedHandCard, QuotedHandCard, RoomQuote, RoomQuoteRequest, RoomUnit } from '@velmora/contract/rooms/checkouts'
import type { SettledUnit, UnitStaff } from '@velmora/contract/sales/orders'
import { jsonText, type Id } from '@velmora/contract/wire'
import { computed, reactive, ref, shallowRef } from 'vue'
import { ApiCatalogue, RoomReportApi } from '@/api/catalogue'
import { toast } from '@/platform/feedback'
import { useAsk, useBackAfter, useScreen } from '@/platform/screen'
import { PrintKind } from '@/printing/receipt/data'
import { usePricing } from '@/sales/bill/usePricing'
import { noneWanted } from '@/sales/offers/choice'
import { newOfferChoice, showOffers } from '@/sales/orders/offers'
import { quotedUnit, servedBy, settledUnit } from '@/sales/orders/units'
import { useSettlement } from '@/sales/orders/useSettlement'
import { countShownOn, unitsOf } from './units'

/** A service that a box set pays, with the card that was chosen for it. `isActive`: the card is used up by that. */
export type Slot = BoxCardSlot & { product?: MemberCard & { isActive?: boolean } }

/** With the member as the room's bill knows him; without `users_id` nobody has asked for him yet. */
export type RoomToPay = Partial<Pick<MemberRecord, 'name' | 'avatar' | 'integral' | 'password_open' | 'is_autograph'>> & {
  /** The room, and the order that is paid: another guest may be there by now. */
  consume_id: Id
  order_id: Id
  users_id: Id | ''
  region: string
  roomName: string
  /** What was noted while the guests were there, such as a deposit. */
  remark?: string
}

const settled = (unit: RoomUnit): SettledUnit => ({ ...settledUnit(unit), real_consume: unit.real_consume })

/** The bill of a room: what it costs with the offers and cards that are chosen, and its payment. */
export function useRoomCheckout({
  consume_id = 0,
  order_id: shown,
  users_id,
  region = '',
  roomName = '',
  remark,
  ...member
}: Partial<RoomToPay>) {
  let order_id = Number(shown) || undefined
  const ask = useAsk()
  const { price, prepare } = usePricing()
  const backAfter = useBackAfter()
  const dealOrder = shallowRef<RoomQuote>()
  /** Whether the lines say how many there are of an item: not once an offer was chosen. */
  const counted = ref(true)

  const page = useScreen({
    orderOBj: (users_id ? { ...member, id: users_id } : {}) as Partial<MemberRecord>,
    region,
    roomName,
    ...newOfferChoice(),
    list: [] as RoomUnit[],
    taohe: [] as Slot[],
    payHandCardList: [] as PricedHandCard[],
    getInfo,
    getOrder: () => getInfo(),
    getResTaohe: (place: number, staffs: UnitStaff[]) => void (page.taohe[place] && (page.taohe[place].staffs = staffs)),
  })

  function request(): RoomQuoteRequest {
    const { orderOBj, postInfo, list, taohe, payHandCardList, use_card, sel_money_reward } = page
    return {
      ...postInfo,
      consume_id,
      order_id,
      use_card,
      users_id: orderOBj.id ?? '',
      money_reward_switch: sel_money_reward ? 1 : 0,
      secend: dealOrder.value ? 2 : 1,
      products: jsonText(list.map(quotedUnit)),
      hand_card: jsonText(payHandCardList as QuotedHandCard[]),
      taohe: jsonText(
        taohe.map(({ card_id, product, staffs }) => ({ card_id: product?.card_id ?? card_id, is_used: product?.isActive ? 1 : 0, staffs })),
      ),
    }
  }

  /** Asks for the price anew. `chosen`: since an offer was chosen; `reset` lets the best offers apply. */
  async function getInfo(chosen?: 1, reset?: 1) {
    const begins = reset && { secend: 1 as const, coupon_discount_id: '', coupon_full_minus_id: '', full_minus_id: '' }
    const { code, msg, data } = await price(() => RoomReportApi.consumeDealOrder({ ...request(), ...begins }))
    if (code >= 0) {
      counted.value = !chosen || !!reset
      return showQuote(data)
    }
    toast(msg)
    backAfter(2000)
  }

  function showQuote(quote: RoomQuote) {
    dealOrder.value = quote
    showOffers(page, quote, noneWanted)
    const gone = page.payHandCardList.find(card => !quote.hand_card.some(one => one.current_order_id === card.current_order_id))
    if (gone) toast(`手牌${gone.number}已关牌或已结账`)
    page.payHandCardList = quote.hand_card
    page.list = quote.products
    page.taohe = quote.taohe.map((slot, place) => {
      const { product } = page.taohe[place] ?? {}
      return { ...slot, product, card_id: product?.card_id ?? slot.card_id }
    })
  }

  const cardLines = computed(() => unitsOf(page.payHandCardList))

  const bill = useSettlement({
    member: () => page.orderOBj,
    use_card: () => (dealOrder.value?.user_type === 0 ? 0 : page.use_card),
    byCard: () => page.taohe.length > 0 || [...page.list, ...cardLines.value].some(unit => unit.use_card),
    left: () => dealOrder.value?.real_collect ?? '0.00',
    remark,
    prepare: async () => {
      if (!(await prepare())) return false
      const missing = !dealOrder.value ? '网速慢请稍候~' : page.taohe.some(({ card_id }) => !card_id) && '请选择套盒卡'
      if (missing) toast(missing)
      return !missing
    },
    book: (payment, options) =>
      RoomReportApi.consumeOrder(
        {
          ...page.postInfo,
          ...payment,
          consume_id,
          order_id,
          users_id: page.orderOBj.id ?? '',
          full_minus_id: page.postInfo.full_minus_id === noneWanted ? '' : page.postInfo.full_minus_id,
          money_reward_switch: page.sel_money_reward ? 1 : 0,
          products: jsonText(page.list.map(settled)),
          taohe: jsonText(
            page.taohe.map(({ card_id, product, staffs }) => ({
              use_card_id: card_id,
              close: product?.isActive ? 1 : 0,
              staff_arr: staffs.map(servedBy),
            })),
          ),
          handCardProducts: jsonText(
            page.payHandCardList.flatMap(({ number, order }) => order.product.map(unit => ({ ...settled(unit), hand_card: number }))),
          ),
          extra: [page.region, page.roomName].filter(Boolean).join('-'),
        },
        options,
      ),
    receipt: PrintKind.roomBill,
    // Another phone may have put another member on the bill.
    changed: () => void readRoom(),
  })

  async function readRoom() {
    const { code, data } = await ask(ApiCatalogue.roomconsumeinforoom({ id: consume_id }))
    // Whatever is wrong, the quote says it.
    if (code >= 0 && (order_id ??= data.room_consume.id) === data.room_consume.id) {
      Object.assign(page, { orderOBj: data.consume.user ?? {}, region: data.room.area_name, roomName: data.room.name })
      bill.remark ||= data.consume.remark
    }
    await getInfo()
  }
  void (users_id === undefined ? readRoom() : getInfo())

  return reactive({
    page,
    bill,
    request,
    dealOrder,
    countOf: (unit: RoomUnit) => (counted.value ? countShownOn(unit, page.list) : 0),
    choose(wish: Partial<Pick<typeof page, 'use_card' | 'sel_money_reward'>>) {
      Object.assign(page, wish)
      void getInfo(1, wish.use_card === undefined ? undefined : 1)
    },
  })
}
