// The forms of a new card type, as its editor and the pickers above it fill them in, and what is posted of them.
import type { CardTypeForm, CommissionComputeMode } from '@velmora/contract/cards/types'
import { CardKind } from '@velmora/contract/codes'
import type { ProductRecord } from '@velmora/contract/items/products'
import { asMoney, sum } from '@velmora/contract/money'
import { jsonText, type Id, type Money } from '@velmora/contract/wire'
import type { OwnPrice } from '@/items/choose/OwnPriceInput.vue'
import type { JobAmount } from '@/items/edit/itemForm'

/** A discount of 8.5 is 15 % off, and travels as 85. */
const timesTen = (rate: string) => Math.round(Number(rate) * 10)

export interface ChosenCoupon {
  id: Id
  name: string
  number: number | string
}

const common = { name: '', price: '', sort: '', remark: '', coupons: [] as ChosenCoupon[], couponsName: '' }

/** `riadioCheck` "2": ticked, where all share one count. */
export type CountedItem = ProductRecord & { number: number | string; riadioCheck: '1' | '2' }
/** `number_type` 3: without limit; its count is kept for when that is taken back. */
export type TimedItem = Omit<ProductRecord, 'number_type'> & { number: number | string; number_type: 2 | 3 }
export type DiscountedItem = ProductRecord & OwnPrice

export const newCardForms = () => ({
  /** 1: its items share one count. */
  optional: 0 as 0 | 1,
  inputValuecika: 0 as number | string,
  SecondaryCard: { ...common, SecondaryCardListName: '' },
  SecondaryCardList: [] as CountedItem[],
  StoredValueCard: {
    ...common,
    /** The gift on top of the price. */
    zsusable: '',
    levName: '',
    level_id: '' as Id | '',
    /** It has a discount of its own. */
    Special: false,
    discount: '',
    StoredValueCardName: '',
  },
  discountList: [] as DiscountedItem[],
  durationCard: { ...common, SecondaryCardListName: '', duration: '' },
  durationCardList: [] as TimedItem[],
  /** Days, months, years. */
  zhi: 0,
  CassetteCard: { ...common, nursing_cycle: '', job_set: [] as JobAmount[], compute_mode: 1 as CommissionComputeMode },
  CassetteList: [] as ProductRecord[],
  /** Its count limits it. */
  Cassettenumber_type: true,
  cassettenumber: '',
  equity: { ...common, level_id: '' as Id | '', duration_type: 1 as 1 | 2, duration: '', usable: '' },
})

export type CardForms = ReturnType<typeof newCardForms>

/** The tabs of the editor; choose-any and discount cards are options of two of them. */
export type CardTab = 1 | 2 | 3 | 5 | 6

export const formOf = (forms: CardForms, tab: CardTab) =>
  ({ 1: forms.SecondaryCard, 2: forms.StoredValueCard, 3: forms.durationCard, 5: forms.CassetteCard, 6: forms.equity })[tab]

/** What the customer can spend: what he pays, and the gift. */
export const usableOf = ({ price, zsusable }: Pick<CardForms['StoredValueCard'], 'price' | 'zsusable'>): Money | '' =>
  price || zsusable ? asMoney(sum([price || 0, zsusable || 0])) : ''

export function bodyOf(forms: CardForms, tab: CardTab): CardTypeForm {
  const { name, price, sort, remark, coupons } = formOf(forms, tab)
  const shared = {
    name,
    price,
    remark,
    sort: sort === '' ? null : Number(sort),
    coupons: jsonText(coupons.map(({ id, number }) => ({ id, number: Number(number) }))),
  }
  const items = <Row extends { id: Id }>(rows: Row[], of: (row: Row) => { number: number; number_type?: 1 | 2 }) =>
    jsonText(rows.map(row => ({ product_id: row.id, ...of(row) })))

  if (tab === 1) {
    if (forms.optional !== 1)
      return {
        ...shared,
        type: CardKind.count,
        product: items(forms.SecondaryCardList, row => ({ number: Number(row.number), number_type: 1 })),
      }
    const product = items(forms.SecondaryCardList, () => ({ number: 1 }))
    return { ...shared, type: CardKind.choice, number: Number(forms.inputValuecika), product }
  }
  if (tab === 2) {
    const { Special, discount, level_id } = forms.StoredValueCard
    const usable = usableOf(forms.StoredValueCard)
    if (!Special) return { ...shared, type: CardKind.value, usable, level_id: level_id || null }
    const rules = forms.discountList.map(({ id: product_id, current, money, radio }) =>
      current === '1' ? { type: 1 as const, product_id, price: money } : { type: 0 as const, product_id, radio: timesTen(radio) },
    )
    return { ...shared, type: CardKind.discount, usable, discount: timesTen(discount), product_set: jsonText(rules) }
  }
  if (tab === 3) {
    const product = items(forms.durationCardList, row => ({ number: Number(row.number) || 0, number_type: row.number_type === 3 ? 2 : 1 }))
    const duration_unit = (forms.zhi + 1) as 1 | 2 | 3
    return { ...shared, type: CardKind.duration, duration: Number(forms.durationCard.duration), duration_unit, product }
  }
  if (tab === 5) {
    const { nursing_cycle, job_set, compute_mode } = forms.CassetteCard
    const number = Number(forms.cassettenumber) || 0
    const number_type = forms.Cassettenumber_type ? 1 : 2
    return {
      ...shared,
      type: CardKind.boxSet,
      number,
      number_type,
      compute_mode,
      nursing_cycle: Number(nursing_cycle) || 0,
      product: items(forms.CassetteList, () => ({ number, number_type })),
      job_set: jsonText(job_set.map(({ id, value, zd_money }) => ({ job_id: id, money: value, zd_money }))),
    }
  }
  const { level_id, duration_type, duration, usable } = forms.equity
  return {
    ...shared,
    type: CardKind.equity,
    usable,
    level_id: level_id || null,
    duration_type,
    ...(duration_type === 2 && { duration: Number(duration) }),
  }
}

/** The rows that are typed; what was chosen stays, with its text. */
const typedFields = ['name', 'price', 'sort', 'remark', 'zsusable', 'discount', 'duration'] as const
type Typed = Partial<Record<(typeof typedFields)[number], string>>

/** Answers what empties the typed rows of a form later on, except those that have changed by then. */
export function emptiesLater(form: object, keep: readonly string[] = []) {
  const fields = form as Typed
  const before = { ...fields }
  return () => {
    for (const name of typedFields) if (name in fields && !keep.includes(name) && fields[name] === before[name]) fields[name] = ''
  }
}
