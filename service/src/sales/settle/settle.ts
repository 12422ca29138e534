// Settles the bills of all checkouts that sell items: one transaction, from the price to the last row of the ledgers.
import { CardKind, ConsumptionRecordType, ProductKind } from '@velmora/contract/codes'
import type { Id, Money } from '@velmora/contract/wire'
import { useCoupons } from '../../members/coupons'
import { checkBalance, checkConsent, depositEntry, emptyCard, serveMember, usedUpEntry } from '../../members/ledger'
import { paidForCounts } from '../../members/lots'
import { addRows } from '../../platform/database/prepared'
import { follow } from '../../platform/followers'
import { asMoney, Decimal, sum } from '../../platform/money'
import { needRight, notFound, refuse, type Shop } from '../../platform/shop'
import type { Staff } from '../../staff/earnings'
import { commissionSettings } from '../../staff/settings'
import { moveStock } from '../../stock/ledger'
import { quote } from '../price/quote'
import { rulesOf } from '../rules'
import { record_product } from '../schema'
import type { Bill, Pay, Quote, QuoteLine } from '../types'
import { givePoints, raiseGrade } from './benefits'
import { paidByCounts, cardsUsed, type CardsUsed } from './cards-used'
import { refuseOutdated } from './charge'
import { bookCommissions, commissionsOf, workOf, type Served } from './commissions'
import { takeDeposits } from './deposits'
import { checkTime, claimSources, moveForBill, refuseLaterDay, writeRecord, type RecordRow } from './write-record'

export interface Settled {
  record: RecordRow
  quoted: Quote
  /** Who earned what by each line. */
  earned: Staff[][]
  /** For the receipt. */
  used: CardsUsed
}

/** For phones. */
export async function settle(shop: Shop, bill: Bill & Pay): Promise<{ id: Id } & CardsUsed> {
  const { record, used } = await settleBill(shop, bill)
  return { id: record.id, ...used }
}

export async function settleBill(shop: Shop, bill: Bill & Pay): Promise<Settled> {
  const rules = rulesOf(bill)
  refuseLaterDay(shop, bill.created_at)
  checkTime(shop, bill.created_at, rules.freelyDated)
  await claimSources(shop, bill)
  const member = bill.users_id ? await serveMember(shop, bill.users_id) : undefined
  if (bill.use_balance) checkBalance(shop, member ?? refuse(notFound))
  const priced = await quote(shop, bill)
  const typedDiscount = new Decimal(priced.beforeDiscount).minus(priced.due)
  const {
    deposit,
    rest,
    toBalance,
    consumed,
    sources: taken,
  } = await takeDeposits(shop, bill, priced.due, rules.takesDeposits ? member?.id : undefined)
  const quoted = { ...priced, due: rest }
  const lines = quoted.lines.filter(line => !line.paid)
  if (lines.some(line => wasRepriced(line, bill))) refuseOutdated(shop, bill.pay)

  if (typedDiscount.gt(0) || (!rules.freePrices && lines.some(line => line.item && line.typed))) needRight(shop, 'preferential')
  if (rules.staff && quoted.lines.every(line => !line.staffs.length) && (await commissionSettings(shop)).staff_switch) refuse('请选择员工')
  const byCard = bill.use_balance || lines.some(line => line.use_card)
  if (member && rules.password) await checkConsent(shop, member, byCard)

  // Reckoned before the cards pay: what is left on them counts. So does what a guest had paid before anybody served him.
  const served = rules.online ? [] : await commissionsOf(shop, quoted.lines.map(servedWork), bill.created_at)
  const type = rules.recordType
  const cash = type === ConsumptionRecordType.paid
  const payer = lines[0]?.use_card
  const due = asMoney(new Decimal(quoted.due).plus(bill.freight ?? 0))
  const sources = [...bill.sources, ...taken]
  const record = await writeRecord(shop, { ...bill, sources, prices: pricesOf(quoted) }, due, {
    type,
    type_name: !cash ? '扣卡结账' : Number(quoted.used) > 0 ? '储值卡' : '零散收银',
    users_card_id: cash || payer?.card_type === CardKind.value ? undefined : payer?.id,
    is_wx_order: rules.online ? 1 : 0,
    money: quoted.list,
    use_money: quoted.used,
    discount: asMoney(typedDiscount),
    deposit,
    level_radio_price: quoted.graded,
    vip_discount: quoted.vip,
    money_reward: quoted.reward,
    full_minus_discount: quoted.offer?.off,
    full_minus_info: quoted.offer && { id: quoted.offer.id, full: quoted.offer.full, minus: quoted.offer.minus },
    coupons: quoted.coupons.map(({ id, off }) => ({ ...nameOf(quoted, id), id, discount: off })),
  })

  await writeLines(shop, record, lines)
  await bookCommissions(shop, record, served)
  await useCoupons(shop, quoted.coupons, record.id)
  // Before the balance pays, so that a refund finds it there.
  await moveForBill(shop, record)({ field: 'money', value: toBalance, paid: toBalance, type_name: depositEntry })
  await chargeCards(shop, record, lines, quoted, bill.use_balance ? due : undefined)
  const used = asMoney(sum([quoted.used, deposit]).minus(consumed))
  if (member && !bill.won) await rewardMember(shop, record, { ...quoted, used }, lines, bill.use_balance)
  if (!bill.won) await follow(shop, shop.hooks.afterSale, record)
  const shown = await cardsUsed(shop, lines, quoted)
  if (!rules.online) await takeGoods(shop, record, lines.filter(isGoods))
  return { record, quoted, earned: served.map(({ staffs }) => staffs), used: shown }
}

/** What stored value pays is not in the amount due: only the price that the phone showed tells that it costs something else by now. */
function wasRepriced(line: QuoteLine, { lines }: Bill): boolean {
  const { price, typed } = lines[line.index]!
  return (
    !!line.item && !!line.use_card && !paidByCounts(line) && typed === false && price !== undefined && Number(price) !== Number(line.price)
  )
}

/** Last, since all bills for the same goods wait for each other from here on. */
async function takeGoods(shop: Shop, { id: source_id, type_name, created_at }: RecordRow, goods: QuoteLine[]) {
  const movement = { type_name, source: 'record', source_id }
  await moveStock(
    shop,
    goods.map(({ item, number }) => ({ ...movement, product_id: item!.id, num: `-${number}` })),
    { sale: true, created_at },
  )
}

/** Of one unit of each line, for a phone that shows others. */
const pricesOf = ({ lines }: Quote) =>
  lines.filter(({ index }, place) => lines.findIndex(line => line.index === index) === place).map(line => line.price)

const nameOf = ({ usable }: Quote, id: Id) => {
  const { name, type } = usable.find(coupon => coupon.id === id)!
  return { name, type }
}

/** What a box set pays is a service: its goods were handed over, and were a cost, when it was sold. */
const ofBoxSet = ({ use_card }: Pick<QuoteLine, 'use_card'>) => use_card?.card_type === CardKind.boxSet
const isGoods = (line: QuoteLine) => line.item?.type === ProductKind.goods && !ofBoxSet(line)

const servedWork = (line: QuoteLine): Served => ({
  ...workOf(line),
  paidBy: paidByCounts(line) ? 'counts' : line.use_card ? 'storedValue' : 'money',
  product_id: line.item?.id,
})

async function writeLines({ tx }: Shop, { id: record_id, store_id, created_at }: RecordRow, lines: QuoteLine[]) {
  const sharedColumns = { record_id, store_id, created_at }
  const rows = lines
    .filter(line => line.item || line.box || line.name)
    .map(({ item, name = '套盒服务', labels, use_card, coupon, number, old_price, level_price }) => ({
      ...sharedColumns,
      product_id: item?.id,
      users_card_id: use_card?.id,
      users_coupon_id: coupon,
      name: item?.name ?? name,
      attr_name: item?.attr_name,
      addons: labels.map(label => label.name).join('、'),
      use_number: number,
      old_product_price: old_price,
      // What its coupon took off is told beside the lines.
      new_product_price: level_price,
      cost: ofBoxSet({ use_card }) ? '0' : item?.cost,
    }))
  // What is alike stands there once: a hotel's laundry has hundreds of pieces.
  const alike = new Map<string, (typeof rows)[number]>()
  for (const row of rows) {
    const key = JSON.stringify({ ...row, use_number: '' })
    alike.set(key, { ...row, use_number: sum([row.use_number, alike.get(key)?.use_number ?? 0]).toString() })
  }
  await addRows(tx, record_product, [...alike.values()])
}

/** `due`: what the member's balance pays of all that was not paid by his cards. */
async function chargeCards(shop: Shop, record: RecordRow, lines: QuoteLine[], quoted: Quote, due?: Money) {
  const move = moveForBill(shop, record)
  for (const line of lines.filter(paidByCounts)) {
    const { id: card, item } = line.use_card!
    await move({ field: 'number', card, item, value: `-${line.number}` })
    if (line.close) await emptyCard(shop, card, { type_name: usedUpEntry, record_id: record.id, created_at: record.created_at })
  }
  let balance = new Decimal(due ?? 0)
  for (const { card, money } of quoted.stored) {
    if (lines.some(({ use_card }) => use_card?.id === card && use_card.card_type === CardKind.discount))
      await move({ field: 'use_money', card, value: `-${money}` })
    else balance = balance.plus(money)
  }
  await move({ field: 'money', value: balance.neg(), overdraw: due !== undefined })
  await move({ field: 'money_reward', value: `-${quoted.reward}` })
}

/** Counts a bill as the member's consumption, with all that he gets for it. */
async function rewardMember(shop: Shop, record: RecordRow, { due, used }: Quote, lines: QuoteLine[], use_balance: boolean) {
  const counts = lines.some(paidByCounts) ? await paidForCounts(shop.tx, record.id) : 0
  const stored = sum([used, use_balance ? due : 0, counts])
  const sell = use_balance ? '0' : due
  await moveForBill(shop, record)({ field: 'consume', value: stored.plus(sell) })
  await givePoints(shop, record, { use_card: Decimal.max(0, stored), sell })
  await raiseGrade(shop, record.users_id!)
}
