import { expect, test } from 'vitest'
import { bodyOf, fillFromBox, goOn, newCardForms, usableOf, type CardForms, type CardTab } from './cardForms'

type Change = (forms: CardForms) => unknown
const row = (id: number, extra: object = {}) => ({ id, name: `项目${id}`, ...extra }) as never

// oxfmt-ignore
test.each<[string, CardTab, Change, object]>([
  ['counts', 1, forms => Object.assign(forms, { SecondaryCardList: [row(5, { number: 3 })] }),
    { type: 1, product: '[{"product_id":5,"number":3,"number_type":1}]', sort: null }],
  ['counts that its items share', 1, forms => Object.assign(forms, { optional: 1, inputValuecika: '10', SecondaryCardList: [row(5), row(6)] }),
    { type: 7, number: 10, product: '[{"product_id":5,"number":1},{"product_id":6,"number":1}]' }],
  ['stored value with a gift', 2, forms => Object.assign(forms.StoredValueCard, { price: '1000', zsusable: '200', level_id: 4, sort: '0' }),
    { type: 2, price: '1000', usable: '1200.00', level_id: 4, sort: 0 }],
  ['a discount of its own', 2, forms => {
    Object.assign(forms.StoredValueCard, { price: '99.5', Special: true, discount: '8.5', level_id: 4 })
    forms.discountList = [row(5, { current: '1', money: '60', radio: '' }), row(6, { current: '0', money: '', radio: '7' })]
  }, { type: 4, usable: '99.50', discount: 85, product_set: '[{"type":1,"product_id":5,"price":"60"},{"type":0,"product_id":6,"radio":70}]' }],
  ['two months', 3, forms => {
    Object.assign(forms, { zhi: 1, durationCardList: [row(5, { number: '', number_type: 3 }), row(6, { number: 2, number_type: 2 })] })
    forms.durationCard.duration = '2'
  }, { type: 3, duration: 2, duration_unit: 2, product: '[{"product_id":5,"number":0,"number_type":2},{"product_id":6,"number":2,"number_type":1}]' }],
  ['a box until it is used up', 5, forms => {
    Object.assign(forms, { Cassettenumber_type: false, CassetteList: [row(5)] })
    forms.CassetteCard.job_set = [{ id: 1, value: '25', zd_money: '' }]
  }, { type: 5, number: 0, number_type: 2, compute_mode: 1, job_set: '[{"job_id":1,"money":"25","zd_money":""}]' }],
  ['what its box says', 5, forms => fillFromBox(forms, row(5, { is_taohe: 1, number_type: 1, taohe_num: 8, nursing_cycle: 7, compute_mode: 2, job_set: [{ job_id: 1, money: '25', zd_money: '' }] })),
    { type: 5, number: 8, number_type: 1, nursing_cycle: 7, compute_mode: 2, job_set: '[{"job_id":1,"money":"25","zd_money":""}]' }],
  ['a grade for ever', 6, forms => Object.assign(forms.equity, { level_id: 4, duration: '30' }), { type: 6, level_id: 4, duration_type: 1 }],
])('a card with %s is posted as it was filled in', (_, tab, fill, body) => {
  const forms = newCardForms()
  fill(forms)
  expect(bodyOf(forms, tab)).toMatchObject(body)
})

test('a gift can be spent without a price', () => {
  expect([usableOf({ price: '', zsusable: '' }), usableOf({ price: '', zsusable: '5' })]).toEqual(['', '5.00'])
})

test('who changes the kind of card keeps what he has typed of it', () => {
  const forms = newCardForms()
  Object.assign(forms.SecondaryCard, { name: '剪发卡', price: '300' })
  Object.assign(forms.durationCard, { price: '200', duration: '30' })
  goOn(forms, 1, 3)
  expect(forms.durationCard).toMatchObject({ name: '剪发卡', price: '200', duration: '30' })
  goOn(forms, 3, 5)
  expect(forms.CassetteCard).toMatchObject({ name: '', price: '' })
})
