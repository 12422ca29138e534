// A grade as its forms hold it: rates as people say them, 9 for 10 % off, and items that have a rate or a price of their own.
import { OwnPriceKind } from '@velmora/contract/codes'
import type { LevelForm, LevelItem, LevelItemOverride, MemberLevel } from '@velmora/contract/members/levels'
import { jsonText, type Id } from '@velmora/contract/wire'
import { Decimal } from 'decimal.js'
import { changed } from '@/components/forms/changed'
import type { OwnPrice } from '@/items/choose/OwnPriceInput.vue'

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
  const rateText = (radio: number) => (radio / 10).toFixed(2)
  return {
    name,
    zk_switch,
    self_advance,
    money: figure(money) ? money : '',
    goods_radio: rateText(goods_radio),
    service_radio: rateText(service_radio),
    zd_radio: rateText(zd_radio),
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

/** What was said anew of single items. One without a value has none any more. */
export const overrides = (chosen: LevelItemRow[]): LevelItemOverride[] =>
  chosen
    .filter(row => Object.entries(ownPrice(row)).some(([key, value]) => row[key as keyof OwnPrice] !== value))
    .map(({ id: product_id, current, radio, money }) =>
      current === '1'
        ? { product_id, type: OwnPriceKind.price, price: figure(money) > 0 ? money : null, radio: null }
        : { product_id, type: OwnPriceKind.rate, price: null, radio: figure(radio) > 0 ? rate(radio) : null },
    )

const sent = (grade: GradeForm) => ({
  ...grade,
  goods_radio: rate(grade.goods_radio),
  service_radio: rate(grade.service_radio),
  zd_radio: rate(grade.zd_radio),
})

/** Of a grade that exists, only what was changed. */
export const gradeBody = (grade: GradeForm, before: GradeForm | undefined, chosen: LevelItemRow[], users_ids: Id[]) => ({
  ...changed(sent(grade), before && sent(before)),
  changed_products: jsonText(overrides(chosen)) as LevelForm['changed_products'],
  users_ids: users_ids.join(),
})
