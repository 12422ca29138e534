import { CouponType } from '@velmora/contract/codes'
import { expect, test } from 'vitest'
import { couponBody, couponFault, newCouponForms, type CouponForms } from './couponForms'

const { fullMinus, gift, discount, specialPrice } = CouponType

test.each<[CouponType, Partial<CouponForms[keyof CouponForms]>, string | undefined]>([
  [fullMinus, { full: '10' }, '请输入满减'],
  [fullMinus, { full: '10', reduce: '20' }, '请输入可用天数'],
  [fullMinus, { full: '10', reduce: '20', validity: '0' }, undefined],
  [gift, { validity: '7' }, '请选择商品项目'],
  [discount, { discount: '10.5', validity: '7' }, '请输入正确的折扣'],
  [discount, { discount: '0', validity: '7' }, undefined],
  [specialPrice, { bargain_price: '9', validity: '7' }, '价格不能大于商品金额'],
  [specialPrice, { products: [1], products_price: '9.00', bargain_price: '9', validity: '7' }, undefined],
])('kind %i with %j: %s', (kind, typed, fault) => {
  const forms = newCouponForms()
  Object.assign([forms.formDataToo, forms.formData, forms.formDataToo, forms.formDataThree, forms.formDataFour][kind]!, typed)
  expect(couponFault(forms, kind)).toBe(fault)
})

test.each([
  ['8', 80],
  ['8.5', 85],
  ['1.1', 11],
  ['10', 100],
])('%s折 travels as %i', (typed, sent) => {
  const forms = newCouponForms()
  forms.formDataThree.discount = typed
  expect(couponBody(forms, discount)).toMatchObject({ discount: sent, products: [], product_use: 2 })
})
