import type { HandCard } from '@velmora/contract/rooms/hand-cards'
import { timeLine, type OrderLine, type PostedLine } from '@velmora/contract/rooms/orders'
import { jsonText, type Id } from '@velmora/contract/wire'
import { HandCardApi } from '@/api/catalogue'
import { useAsk, useBusy, type OnStack } from '@/platform/screen'
import { open } from '@/platform/stack'
import { servingOf, useTechnicians, type StaffChoice } from './serving'

/** What the pickers of items hand back for a hand card: one of each, and the place of the card. */
export interface PickedUnits {
  products: Pick<PostedLine, 'product_id' | 'number' | 'addons'>[]
  index: number
}

const folder = '/pages/tabbar/home/Roomandtableconsumption'

/**
 * What can be done on the hand cards that a screen shows. It offers `postOrder`, which the pickers of items call. Goes with `HandCardOrder`.
 *
 *   const page = useScreen({ handCardList: [] as HandCard[], select: noChoice })
 *   const cards = useHandCards(page)
 */
export function useHandCards(page: OnStack & { handCardList: HandCard[]; select: (choice: StaffChoice) => unknown }) {
  const ask = useAsk()
  const { once } = useBusy()
  const technicians = useTechnicians(page)
  /** Whose items are being picked: by then, another card may stand in its place. */
  let picking: HandCard | undefined

  let latest = 0
  async function reload() {
    const request = ++latest
    if (!page.handCardList.length) return
    const data = await ask.data(HandCardApi.handcardList({ hand_card_id: page.handCardList.map(({ id }) => id).join(','), limit: 999 }))
    // Others may have been chosen since.
    if (data && request === latest) page.handCardList = data.list
  }

  /** What somebody else has changed meanwhile shows after a refusal. */
  async function post({ id, current_order_id: order_id, order }: HandCard, lines: object[]) {
    const products = jsonText(lines as never[])
    await ask.done(HandCardApi.handcardOrder({ hand_card_id: id, operate: 'order', order_id, revision: order?.revision, products }))
    await reload()
  }

  return {
    reload,
    turn: once(async ({ id, order }: HandCard) => {
      const operate = order!.timer_status ? 'continue' : 'pause'
      await ask.done(HandCardApi.handcardOrder({ hand_card_id: id, operate, order_id: order!.id }))
      await reload()
    }),
    /** Opens a picker with what is on the card; the time is no item. */
    pickItems(card: HandCard, picker: 'manyShop' | 'hand/handDetails/handManyShop' = 'manyShop') {
      picking = card
      open(`${folder}/${picker}`, {
        index: '',
        type: 'hand',
        toPage: 'hand',
        indx: page.handCardList.indexOf(card),
        list: JSON.stringify(card.order?.product.filter(line => line.product_id !== timeLine) ?? []),
      })
    },
    postOrder({ products }: PickedUnits) {
      if (picking) void post(picking, products)
    },
    addStaff(card: HandCard, line: OrderLine) {
      technicians.chooseFor(line, card.current_order_id, choice => {
        const staffsOf = (one: OrderLine) => [...one.staffs.map(servingOf), ...(one.id === line.id ? [servingOf(choice)] : [])]
        return post(
          card,
          card.order!.product.map(one => ({ product_id: one.product_id, number: one.number, addons: one.addons, staffs: staffsOf(one) })),
        )
      })
    },
  }
}

export type HandCards = ReturnType<typeof useHandCards>

/** Those that go with a room, as its order names them. */
export const chosenCards = (cards: HandCard[]) => ({
  hand_card_id: cards.map(({ id }) => id).join(','),
  hand_card_orders: cards.map(({ current_order_id }) => current_order_id).join(','),
})

/** Whether somebody can serve a line: the time takes nobody. */
export const isServed = ({ product_id }: { product_id: Id }) => product_id !== timeLine
