// A grade as its forms hold it: rates as people say them, 9 for 10 % off, and items that have a rate or a price of their own.
import type { LevelForm, LevelItem, LevelItemOverride, MemberLevel } from '@velmora/contract/members/levels'
import { jsonText, type Id } from '@velmora/contract/wire'
import { Decimal } from 'decimal.js'

/** What is said of one item: `current` 0 holds `radio`, 1 holds `money`. */
export interface OwnPrice {
  current: '0' | '1'
  radio: string
  money: string
}

export type LevelItemRow = LevelItem & OwnPrice

export const emptyGrade = {
  name: '',
  goods_radio: '',
  service_radio: '',
  zd_radio: '',
  zk_switch: 0 as 0 | 1,
  self_advance: 0 as 0 | 1,
  money: '',
}
export type GradeForm = typeof emptyGrade

const figure = (text: string) => Number(text) || 0

export function gradeForm({ name, goods_radio, service_radio, zd_radio, zk_switch, self_advance, money }: MemberLevel): GradeForm {
  const said = (radio: number) => (radio / 10).toFixed(2)
  return {
    ...{ name, zk_switch, self_advance, money: figure(money) ? money : '' },
    ...{ goods_radio: said(goods_radio), service_radio: said(service_radio), zd_radio: said(zd_radio) },
  }
}

/** Nothing typed is no discount. */
const rate = (text: string) => (figure(text) > 0 ? new Decimal(text).times(10).toNumber() : 100)

export const gradeFault = ({ name, goods_radio, service_radio, zd_radio, self_advance, money }: GradeForm) =>
  !name.trim()
    ? '请输入等级名称 '
    : Math.max(...[goods_radio, service_radio, zd_radio].map(figure)) > 10
      ? '折扣力度不能大于10'
      : self_advance && figure(money) <= 0
        ? '请输入消费金额'
        : ''

/** What the grade has for an item already, as the item's row shows it. */
export const ownPrice = ({ level_set: { type, radio, price } }: LevelItem): OwnPrice => ({
  current: type ? '1' : '0',
  radio: radio ? String(radio / 10) : '',
  money: price ?? '',
})

/** The overrides to keep: as they were chosen, and the stored ones of items that were not touched. An item without a value has none. */
export function overrides(chosen: LevelItemRow[], stored: LevelItemOverride[]): LevelItemOverride[] {
  const touched = new Set(chosen.map(({ id }) => id))
  const own = chosen.flatMap(({ id: product_id, current, radio, money }): LevelItemOverride[] => {
    if (current === '1') return figure(money) > 0 ? [{ product_id, type: 1, price: money, radio: null }] : []
    return figure(radio) > 0 ? [{ product_id, type: 0, price: null, radio: rate(radio) }] : []
  })
  return [...own, ...stored.filter(({ product_id }) => !touched.has(product_id))]
}

export const gradeBody = (grade: GradeForm, level_id: Id | '', products: LevelItemOverride[], users_ids: Id[]) => ({
  ...grade,
  level_id,
  goods_radio: rate(grade.goods_radio),
  service_radio: rate(grade.service_radio),
  zd_radio: rate(grade.zd_radio),
  product_ids: jsonText(products) as LevelForm['product_ids'],
  users_ids: users_ids.join(),
})
