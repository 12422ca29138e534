// The forms of a new card type, as its editor and the pickers above it fill them in, and what is posted of them.
import type { CardDurationUnit, CardTypeForm, CommissionComputeMode } from '@velmora/contract/cards/types'
import { CardKind, CountLimit, GradeTerm, OwnPriceKind } from '@velmora/contract/codes'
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
  equity: { ...common, level_id: '' as Id | '', duration_type: GradeTerm.forever as GradeTerm, duration: '', usable: '' },
})

export type CardForms = ReturnType<typeof newCardForms>

const { count, value, duration, boxSet, equity } = CardKind
/** The tabs of the editor; choose-any and discount cards are options of two of them. */
export type CardTab = typeof count | typeof value | typeof duration | typeof boxSet | typeof equity

/** Takes over what was settled for a box with services when it was entered as an item. */
export function fillFromBox(forms: CardForms, box?: ProductRecord) {
  if (!box?.is_taohe) return
  forms.Cassettenumber_type = box.number_type === CountLimit.counted
  forms.cassettenumber = String(box.taohe_num || '')
  Object.assign(forms.CassetteCard, {
    nursing_cycle: String(box.nursing_cycle || ''),
    job_set: box.job_set.map(({ job_id, money, zd_money }) => ({ id: job_id, value: money, zd_money })),
    compute_mode: box.compute_mode,
  })
}

export const formOf = (forms: CardForms, tab: CardTab) =>
  ({
    [count]: forms.SecondaryCard,
    [value]: forms.StoredValueCard,
    [duration]: forms.durationCard,
    [boxSet]: forms.CassetteCard,
    [equity]: forms.equity,
  })[tab]

/** What the customer can spend: what he pays, and the gift. */
export const usableOf = ({ price, zsusable }: Pick<CardForms['StoredValueCard'], 'price' | 'zsusable'>): Money | '' =>
  price || zsusable ? asMoney(sum([price || 0, zsusable || 0])) : ''

const items = <Row extends { id: Id }>(rows: Row[], of: (row: Row) => { number: number; number_type?: CountLimit }) =>
  jsonText(rows.map(row => ({ product_id: row.id, ...of(row) })))

/** What each kind has besides what all have. */
const ownFields: Record<CardTab, (forms: CardForms) => Omit<CardTypeForm, 'name' | 'price'>> = {
  [count]: ({ optional, inputValuecika, SecondaryCardList }) =>
    optional === 1
      ? { type: CardKind.choice, number: Number(inputValuecika), product: items(SecondaryCardList, () => ({ number: 1 })) }
      : {
          type: count,
          product: items(SecondaryCardList, row => ({ number: Number(row.number), number_type: CountLimit.counted })),
        },
  [value]({ StoredValueCard, discountList }) {
    const { Special, discount, level_id } = StoredValueCard
    const usable = usableOf(StoredValueCard)
    if (!Special) return { type: value, usable, level_id: level_id || null }
    const rules = discountList.map(({ id: product_id, current, money, radio }) =>
      current === '1'
        ? { type: OwnPriceKind.price, product_id, price: money }
        : { type: OwnPriceKind.rate, product_id, radio: timesTen(radio) },
    )
    return { type: CardKind.discount, usable, discount: timesTen(discount), product_set: jsonText(rules) }
  },
  [duration]: ({ durationCard, durationCardList, zhi }) => ({
    type: duration,
    duration: Number(durationCard.duration),
    duration_unit: (zhi + 1) as CardDurationUnit,
    product: items(durationCardList, row => ({
      number: Number(row.number) || 0,
      number_type: row.number_type === 3 ? CountLimit.endless : CountLimit.counted,
    })),
  }),
  [boxSet]({ CassetteCard, CassetteList, cassettenumber, Cassettenumber_type }) {
    const { nursing_cycle, job_set, compute_mode } = CassetteCard
    const counts = { number: Number(cassettenumber) || 0, number_type: Cassettenumber_type ? CountLimit.counted : CountLimit.endless }
    return {
      type: boxSet,
      ...counts,
      compute_mode,
      nursing_cycle: Number(nursing_cycle) || 0,
      product: items(CassetteList, () => counts),
      job_set: jsonText(job_set.map(({ id, value, zd_money }) => ({ job_id: id, money: value, zd_money }))),
    }
  },
  [equity]: ({ equity: { level_id, duration_type, duration, usable } }) => ({
    type: equity,
    usable,
    level_id: level_id || null,
    duration_type,
    ...(duration_type === GradeTerm.days && { duration: Number(duration) }),
  }),
}

export function bodyOf(forms: CardForms, tab: CardTab): CardTypeForm {
  const { name, price, sort, remark, coupons } = formOf(forms, tab)
  return {
    name,
    price,
    remark,
    sort: sort === '' ? null : Number(sort),
    coupons: jsonText(coupons.map(({ id, number }) => ({ id, number: Number(number) }))),
    ...ownFields[tab](forms),
  }
}

/** Whoever began with the wrong kind of card need not type again what all have. Names of box sets and grades are picked. */
export function goOn(forms: CardForms, from: CardTab, to: CardTab) {
  if ([from, to].some(tab => tab === boxSet || tab === equity)) return
  const [typed, next] = [formOf(forms, from), formOf(forms, to)]
  for (const key of ['name', 'price', 'sort', 'remark'] as const) next[key] ||= typed[key]
}
