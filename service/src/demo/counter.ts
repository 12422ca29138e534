// What happens at the demo shop's counter, settled as the checkouts do.
import { PaymentMethodId, type CardKind } from '@velmora/contract/codes'
import type { Id, Money } from '@velmora/contract/wire'
import { and, desc, eq } from 'drizzle-orm'
import { users_card } from '../members/schema'
import { asMoney, Decimal } from '../platform/money'
import type { SignedIn } from '../platform/shop'
import { sellCard } from '../sales/checkouts/card-sale'
import { amountLine, nothingChosen } from '../sales/checkouts/input'
import { quote } from '../sales/price/quote'
import { charge } from '../sales/settle/charge'
import { settle } from '../sales/settle/settle'
import type { Bill, CardSale, Line, Pay } from '../sales/types'
import type { Staff } from '../staff/earnings'

const { arrears, scanned } = PaymentMethodId

export const servedLine = (product_id: Id, staffs: Staff[], number = 1): Line => ({
  product_id,
  number: String(number),
  addons: [],
  typed: false,
  staffs,
})
export const typedLine = (money: Money, staffs: Staff[]): Line => ({ ...amountLine(money), staffs })

const info = (shop: SignedIn, remark?: string) => ({ use_balance: false, created_at: shop.now(), sources: [], info: { remark } })

/** How a bill is paid: with one method or with two, and what stays owed. */
export interface Purse {
  methods: PaymentMethodId[]
  owes?: number
}

async function payment(shop: SignedIn, due: Money, { methods, owes = 0 }: Purse): Promise<Pay['pay']> {
  const rest = new Decimal(due).minus(owes)
  const [first, second] = methods
  // Whoever pays in two ways gives round notes first.
  const notes = second ? rest.div(2).div(10).floor().times(10) : rest
  const lines: Pay['pay'] = [
    { id: first!, money: asMoney(notes) },
    { id: second!, money: asMoney(rest.minus(notes)) },
    { id: arrears, money: asMoney(owes) },
  ].filter(({ money }) => Number(money) > 0)
  const scan = lines.find(({ id }) => id === scanned)
  if (scan) {
    const steps = {
      transact: <T>(run: (shop: SignedIn) => Promise<T>) => run(shop),
      outside: shop.outside,
      now: shop.now,
      address: '',
      phone: { address: '', app: false },
      key: '',
    }
    scan.charge_id = (await charge(steps, { authCode: '134620260718245001', tradeAmt: scan.money })).id
  }
  return lines
}

const best: Omit<Bill, 'from' | 'lines'> = {
  ...nothingChosen,
  gift: 'best',
  special: 'best',
  coupon: 'best',
  full_minus: 'best',
  reward: true,
}

/** A bill paid with money, at the best price that the customer can have. */
export async function pay(
  shop: SignedIn,
  { users_id, lines, purse, remark }: { users_id?: Id; lines: Line[]; purse: Purse; remark?: string },
): Promise<Id> {
  const bill: Bill = { ...best, from: 'walkin', users_id, guest: !lines[0]!.product_id, lines }
  const { due } = await quote(shop, bill)
  return (await settle(shop, { ...bill, ...info(shop, remark), pay: await payment(shop, due, purse) })).id
}

/** From stored value; whatever it does not cover is paid with money. */
export async function spend(
  shop: SignedIn,
  { users_id, lines, purse, byDiscountCard }: { users_id: Id; lines: Line[]; purse: Purse; byDiscountCard?: boolean },
) {
  const bill: Bill = { ...best, from: 'stored', card: byDiscountCard ? await cardOf(shop, users_id, 4) : 'balance', users_id, lines }
  const { due } = await quote(shop, bill)
  await settle(shop, { ...bill, ...info(shop), pay: await payment(shop, due, purse) })
}

/** A count is taken off whatever card the member has for it; a box set has to be named. */
export async function useCount(shop: SignedIn, { users_id, lines, box }: { users_id: Id; lines: Line[]; box?: boolean }) {
  await settle(shop, {
    ...nothingChosen,
    ...info(shop),
    from: 'count',
    card: box ? await cardOf(shop, users_id, 5) : 'auto',
    users_id,
    lines,
    pay: [],
  })
}

async function cardOf({ tx }: SignedIn, users_id: Id, kind: CardKind): Promise<Id> {
  const [card] = await tx
    .select({ id: users_card.id })
    .from(users_card)
    .where(and(eq(users_card.users_id, users_id), eq(users_card.card_type, kind)))
    .orderBy(desc(users_card.id))
    .limit(1)
  return card!.id
}

export async function sell(
  shop: SignedIn,
  { users_id, staffs, purse, card }: { users_id: Id; staffs: Staff[]; purse: Purse; card: Partial<CardSale> & { real_collect: Money } },
) {
  const pay = await payment(shop, card.real_collect, purse)
  await sellCard(shop, { ...info(shop), users_id, staffs, pay, sell: { items: [], gifts: [], coupons: [], ...card } })
}
