// What customers of the demo shop do when they come. Decided beforehand, so that each start of a day finds the same shop.
import { CardKind, PaymentMethodId, PurchaseDocType } from '@velmora/contract/codes'
import { minute } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { asMoney, Decimal, sum } from '../platform/money'
import type { SignedIn } from '../platform/shop'
import { exchange } from '../sales/checkouts/exchange'
import { repay } from '../sales/checkouts/repayment'
import { refund } from '../sales/settle/refund'
import type { Staff } from '../staff/earnings'
import { repaySupplier } from '../stock/debts'
import { savePurchase } from '../stock/purchases'
import { servedLine, pay, sell, spend, typedLine, useCount, type Purse } from './counter'
import type { Dice } from './dice'
import type { Found } from './parts/history'

/** Who does what, and which cards go with it. */
export const crafts: Record<string, { staff: string[]; cards: string[] }> = {
  美发造型: { staff: ['陆子昂', '陆子昂', '高远'], cards: ['洗剪吹12次卡', '洗剪吹12次卡', '洗吹畅享季卡'] },
  面部护理: { staff: ['苏晴', '苏晴', '谢文静'], cards: ['补水护理10次卡', '护肤85折卡', '面部护理套盒'] },
  身体养护: { staff: ['何雨桐', '何雨桐', '谢文静'], cards: ['肩颈舒缓10次卡', '养生任选8次卡'] },
  美甲美睫: { staff: ['方小满'], cards: ['指尖焕新套卡'] },
}
const desk = ['程蕾', '许念']
const valueCards = ['充1000送100', '充1000送100', '充1000送100', '充3000送500', '充3000送500', '充5000送1000']

/** WeChat, Alipay, a card terminal, cash, others, two platforms, the code on a phone. */
const methods: PaymentMethodId[] = [1, 1, 1, 1, 1, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 4, 4, 4, 6, 7, 8, 8, 10]
const remarks = ['赶时间，护手下次补做', '朋友一起来的', '下次想试试烫发', '力度偏重一点', '店庆老客']

export interface Customer {
  id: Id
  joined: Date
  seen: Date
  /** He has never bought anything. */
  fresh: boolean
  /** What he mostly comes for. */
  craft: string
  points: number
  owes: number
  /** Stored value, at least. */
  value: number
  cards: { kind: CardKind; items: Id[]; left: number }[]
  /** Coupons for bills of 200 and more. */
  coupons: number
}

/** One thing after the other. */
export type Visit = { time: Date; run(shop: SignedIn): Promise<unknown> }[]

export function visits({ branch, items, suppliers, staff, cards, contents, coupons }: Found, { chance, upTo, oneOf }: Dice) {
  const person = (name: string) => staff.find(one => one.name === name)!.id
  const by = (names: string[], asked = 0.4): Staff[] => [{ staff_id: person(oneOf(names)), is_zd: chance(asked) ? 1 : 0, self: 0 }]
  const voucher = coupons.find(({ type }) => type === CardKind.count)!.id

  const purse = (): Purse => ({ methods: chance(0.04) ? [4, 1] : [oneOf(methods)] })

  /** Cheaper things are taken more often. */
  const cheaper = <Item extends { price: string }>(of: Item[]) =>
    [oneOf(of), oneOf(of)].sort((a, b) => Number(a.price) - Number(b.price))[0]!
  const service = (craft: string, from = 0) => oneOf(items.filter(({ kind, price }) => kind === craft && Number(price) >= from))
  const serve = (item: Id, craft: string) => servedLine(item, by(crafts[craft]!.staff))

  const shelf = items
    .filter(({ type }) => type === CardKind.count)
    .map(item => ({ ...item, usual: Number(item.stock), left: Number(item.stock) }))
  const goods = () => {
    const item = cheaper(shelf.filter(({ left }) => left > 2))
    item.left--
    return servedLine(item.id, by(desk, 0))
  }

  /** So that every kind of card is sold. */
  const sold = new Map<string[], number>()
  const inTurn = (names: string[]) => {
    const place = sold.get(names) ?? 0
    sold.set(names, place + 1)
    return names[place % names.length]!
  }

  /** Things follow each other within minutes. */
  function visit(start: Date) {
    const deeds: Visit = []
    const add = (run: (shop: SignedIn) => Promise<unknown>) => {
      deeds.push({ time: new Date(start.getTime() + deeds.length * (2 * minute + upTo(3 * minute))), run })
    }
    return { deeds, add }
  }

  /** Somebody who is no member. */
  function walkIn(time: Date): Visit {
    const { deeds, add } = visit(time)
    const craft = oneOf(Object.keys(crafts))
    const typed = [typedLine(`${20 + upTo(18) * 10}.00`, by(crafts[craft]!.staff))]
    const lines = chance(0.12) ? typed : chance(0.2) ? [goods()] : [serve(service(craft).id, craft), ...(chance(0.15) ? [goods()] : [])]
    const bill = { lines, purse: purse(), remark: chance(0.06) ? oneOf(remarks) : undefined }
    add(shop => pay(shop, bill))
    return deeds
  }

  /** The branch is small, and keeps no goods. */
  function atBranch(time: Date): Visit {
    const { deeds, add } = visit(time)
    const craft = oneOf(Object.keys(crafts))
    const bill = { lines: [serve(service(craft).id, craft)], purse: purse() }
    add(shop => pay({ ...shop, store: branch }, bill))
    return deeds
  }

  /** Buys stored value, or a card for what he comes for. */
  function buy(who: Customer, craft: string) {
    const sale = { users_id: who.id, staffs: by(chance(0.5) ? desk : crafts[craft]!.staff, 0), purse: purse() }
    if (chance(0.1)) {
      const money = `${200 + upTo(4) * 100}.00`
      who.value += Number(money)
      return (shop: SignedIn) => sell(shop, { ...sale, card: { money, real_collect: money } })
    }
    const name = who.fresh && chance(0.15) ? '金卡会员' : who.cards.length || chance(0.4) ? oneOf(valueCards) : inTurn(crafts[craft]!.cards)
    const { id: card_id, type, price, number, usable } = cards.find(card => card.name === name)!
    const on = contents.filter(card => card.card_id === card_id)
    if (type === 2) who.value += Number(usable)
    if (type === CardKind.count)
      who.cards.push(...on.map(({ product_id, number }) => ({ kind: CardKind.count, items: [product_id], left: number })))
    if (type === 3 || type === 5 || type === 7)
      who.cards.push({ kind: type, items: on.map(({ product_id }) => product_id), left: number || Infinity })
    if (type === CardKind.discount) who.cards.push({ kind: CardKind.discount, items: [], left: Number(usable) })
    const gift = chance(0.4) ? [{ id: voucher, number: 1 }] : []
    who.coupons += gift.length
    return (shop: SignedIn) => sell(shop, { ...sale, card: { card_id, real_collect: price, coupons: gift } })
  }

  function comeBy(who: Customer, time: Date): Visit {
    const { deeds, add } = visit(time)
    const { id: users_id } = who
    const craft = chance(0.75) ? who.craft : oneOf(Object.keys(crafts))
    const tempted = who.coupons > 0 && chance(0.5)
    const wish = service(craft, tempted ? 200 : 0)
    const price = Number(wish.price)
    const bill = { users_id, lines: [serve(wish.id, craft)], purse: purse() }

    if (who.owes && chance(0.6)) {
      const money = `${who.owes}.00`
      who.owes = 0
      add(shop => repay(shop, { users_id, money, pay: [{ id: 1, money }] }))
    }
    if (chance(who.fresh ? 0.4 : who.points > 200 ? 0.2 : 0.1)) add(buy(who, craft))

    const held = who.cards.find(({ left }) => left > 0)
    if (tempted) {
      who.coupons--
      add(shop => pay(shop, bill))
    } else if (held?.kind === CardKind.discount && held.left >= price) {
      held.left -= price
      add(shop => spend(shop, { ...bill, byDiscountCard: true }))
    } else if (held && held.kind !== CardKind.discount) {
      held.left--
      const item = oneOf(held.items)
      const kind = items.find(({ id }) => id === item)!.kind
      const lines = [serve(item, kind in crafts ? kind : '面部护理')]
      add(shop => useCount(shop, { users_id, lines, box: held.kind === 5 }))
    } else if (who.value >= price) {
      who.value -= price
      add(shop => spend(shop, bill))
    } else {
      if (chance(0.2)) bill.lines.push(goods())
      // Whatever is taken off such a bill, more than that is left to pay.
      const owes = price >= 300 && chance(0.15) ? 100 : 0
      who.owes += owes
      if (chance(0.02)) {
        let wrong: Id
        add(async shop => (wrong = await pay(shop, bill)))
        add(shop => refund(shop, wrong))
      }
      add(shop => pay(shop, { ...bill, purse: { ...bill.purse, owes } }))
    }

    const gift = shelf.find(({ integral, left }) => integral > 0 && integral <= who.points && left > 2)
    if (gift && chance(0.05)) {
      who.points -= gift.integral
      gift.left--
      add(shop => exchange(shop, { users_id, products: [{ id: gift.id, number: 1 }] }))
    }
    who.fresh = false
    who.seen = time
    return deeds
  }

  /** What is owed for the last delivery. */
  const owed = new Map<Id, string>()

  /** Fills the shelves up to what they held at first. Whoever gives credit is paid when he comes again. */
  function deliver(time: Date): Visit {
    const { deeds, add } = visit(time)
    const short = shelf.filter(({ left, usual }) => left < usual * 0.9)
    const bought = suppliers.map(({ id, remarks }) => {
      const products = short
        .filter(({ kind }) => remarks.startsWith(kind))
        .map(item => ({ product_id: item.id, number: item.usual - item.left, cost: item.cost }))
      const debt = products.length ? owed.get(id) : undefined
      const credit = products.length > 0 && remarks.includes('月结')
      if (credit) owed.set(id, asMoney(sum(products.map(({ number, cost }) => new Decimal(cost).times(number)))))
      return { supplier_id: id, products, debt, ...(credit && { current_arrears: owed.get(id) }) }
    })
    for (const item of short) item.left = item.usual
    add(async shop => {
      for (const { debt, ...purchase } of bought.filter(({ products }) => products.length)) {
        const { supplier_id, current_arrears } = purchase
        if (debt) await repaySupplier(shop, { supplier_id, payment_id: PaymentMethodId.terminal, paid_in: debt })
        const payment_id = current_arrears ? PaymentMethodId.arrears : PaymentMethodId.wechat
        await savePurchase(shop, { type: PurchaseDocType.purchase, payment_id, ...purchase })
      }
    })
    return deeds
  }

  return { walkIn, atBranch, comeBy, deliver }
}
