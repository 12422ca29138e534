// What is sold to a member: a card, counts of items, or stored value. Each has its own form; pickers fill them in by these names.
import { CardKind, CardSaleKind } from '@velmora/contract/codes'
import { fullName, type ProductRecord } from '@velmora/contract/items/products'
import type { SoldBill } from '@velmora/contract/sales/checkouts'
import { jsonText, type Id, type Money } from '@velmora/contract/wire'
import type { ChosenCoupon } from '@/cards/edit/cardForms'
import { staffOfBill } from '@/sales/bill/saleLine'
import type { LineStaff } from '@/staff/lineStaff'
import { commissionBasis } from '@/staff/useCommission'

/** Something on top, for nothing. */
export interface Gift extends Pick<ProductRecord, 'id' | 'name' | 'attr_name' | 'image' | 'price'> {
  number: number
}

/** Those who sell, and what each of them earns once that is known. */
export const sellers = (staff: LineStaff[]) => ({
  staff,
  /** The same in words. */
  stafff: staff.map(({ name, money }) => (money ? `${name}：${money}元，` : `${name} `)).join(''),
})

const common = (open_time: string, seller: LineStaff[]) => ({
  real_collect: '' as Money | '',
  ...sellers(seller),
  remark: '',
  open_time,
  coupons: [] as ChosenCoupon[],
  couponsName: '',
  /** Until when stored value is good; empty: for ever. */
  valid_date: '',
  additional: [] as Gift[],
})

export const newSaleForms = (open_time: string, seller: LineStaff[] = []) => ({
  info: { ...common(open_time, seller), card: '', card_id: '' as Id | '', card_type: '' as CardKind | '' },
  FollowCardOne: { ...common(open_time, seller), money: '', product: [] as (ProductRecord & { number: number })[] },
  FollowCard: { ...common(open_time, seller), money: '', send_money: '', level_name: '', level_id: '' as Id | '' },
})

export type SaleForms = ReturnType<typeof newSaleForms>

/** Whether something of a top-up has been entered. */
export const isBegun = ({ money, additional, ...form }: SaleForms['FollowCardOne'] | SaleForms['FollowCard']) =>
  !!money || additional.length > 0 || ('product' in form && form.product.length > 0)
export type SaleForm = SaleForms[keyof SaleForms]

export const formOf = (forms: SaleForms, mode: CardSaleKind): SaleForm =>
  ({ 1: forms.info, 2: forms.FollowCardOne, 3: forms.FollowCard })[mode]

export const namesOf = (items: { name: string; attr_name: string; number: number | string }[]) =>
  items.map(item => `${fullName(item)}x${Number(item.number)}`).join(',')

/** What sellers are rewarded for: the price, or what is collected, as the store has settled. */
export function saleBasis(forms: SaleForms & { receivable: Money | '' }, mode: CardSaleKind): Money {
  const form = formOf(forms, mode)
  return commissionBasis({ price: form.real_collect, old_price: 'money' in form ? form.money : forms.receivable })
}

/** Cards of these kinds, and counts, may be paid from the member's balance. */
const paidFromBalance: unknown[] = [CardKind.count, CardKind.duration, CardKind.boxSet]
export const takesBalance = ({ info }: SaleForms, mode: CardSaleKind) =>
  mode === CardSaleKind.counts || (mode === CardSaleKind.card && paidFromBalance.includes(info.card_type))

/** What every sale posts beside what is sold. A time that nobody changed is left to the service, whose clock is right. */
export function sharedBody(form: SaleForm, opened: string): Omit<SoldBill, 'users_id'> {
  return {
    real_collect: form.real_collect,
    open_time: form.open_time === opened ? '' : form.open_time,
    valid_date: form.valid_date,
    remark: form.remark,
    additional: jsonText({ product: form.additional }),
    coupons: jsonText(form.coupons.map(({ id, number }) => ({ id, number: Number(number) }))),
    staff_arr: staffOfBill(form.staff),
  }
}

export const countsBody = ({ money, product }: SaleForms['FollowCardOne']) => ({
  type: CardSaleKind.counts,
  money,
  product: jsonText(product.map(({ id, price, number, name }) => ({ id, price, number, name }))),
})

export const valueBody = ({ money, send_money, level_id }: SaleForms['FollowCard']) => ({
  type: CardSaleKind.storedValue,
  money: money || '0',
  send_money,
  level_id: level_id || null,
})
