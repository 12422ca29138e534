// The forms of a new coupon, one for each kind, as pickers fill them in, and what is posted of them.
import { CouponType } from '@velmora/contract/codes'
import type { CouponRecord } from '@velmora/contract/marketing/coupons'
import { cents } from '@velmora/contract/money'
import { jsonText, type Id, type Money } from '@velmora/contract/wire'

export const newCouponForms = () => ({
  formData: { validity: '', type: CouponType.fullMinus, full: '', reduce: '', id: '' },
  formDataToo: { validity: '', products: [] as Id[], type: CouponType.gift, products_name: '', total: '' },
  /** The rate as it is said: 8 for 20 % off. */
  formDataThree: { products: [] as Id[], type: CouponType.discount, productsList: [], total: 0, discount: '', validity: '' },
  formDataFour: {
    products: [] as Id[],
    type: CouponType.specialPrice,
    productsList: [],
    bargain_price: '',
    products_name: '',
    validity: '',
    products_price: '' as Money,
  },
})

export type CouponForms = ReturnType<typeof newCouponForms>

const noDays = '请输入可用天数'

/** Why it cannot be saved yet. */
export function couponFault({ formData, formDataToo, formDataThree, formDataFour }: CouponForms, kind: CouponType): string | undefined {
  const faults = {
    [CouponType.fullMinus]: [
      [!formData.full || !formData.reduce, '请输入满减'],
      [!formData.validity, noDays],
    ],
    [CouponType.gift]: [
      [!formDataToo.products.length, '请选择商品项目'],
      [!formDataToo.validity, noDays],
    ],
    [CouponType.discount]: [
      [!formDataThree.discount || Number(formDataThree.discount) > 10, '请输入正确的折扣'],
      [!formDataThree.validity, noDays],
    ],
    [CouponType.specialPrice]: [
      [Number(formDataFour.bargain_price) > Number(formDataFour.products_price), '价格不能大于商品金额'],
      [!formDataFour.bargain_price, '请输入价格'],
      [!formDataFour.validity, noDays],
      [!formDataFour.products.length, '请选择商品项目'],
    ],
  } satisfies Record<CouponType, [boolean, string][]>
  return faults[kind].find(([wrong]) => wrong)?.[1] as string | undefined
}

export function couponBody({ formData, formDataToo, formDataThree, formDataFour }: CouponForms, kind: CouponType) {
  if (kind === CouponType.fullMinus) return formData
  if (kind === CouponType.discount)
    return { ...formDataThree, discount: cents(formDataThree.discount).times(10).toNumber(), product_use: 2 as const }
  const form = kind === CouponType.gift ? formDataToo : formDataFour
  return { ...form, products: jsonText(form.products) }
}

/** Shows a coupon in the form of its kind. */
export function fillCoupon({ formData, formDataToo, formDataThree, formDataFour }: CouponForms, coupon: CouponRecord) {
  const { full, reduce, discount, bargain_price, products } = coupon
  const validity = String(coupon.validity)
  const item = { products: products.slice(0, 1).map(({ product }) => product.id), products_name: products[0]?.product.name ?? '' }
  Object.assign(formData, { full, reduce, validity })
  Object.assign(formDataToo, { ...item, validity })
  Object.assign(formDataThree, { discount: String(discount / 10), validity })
  Object.assign(formDataFour, { ...item, bargain_price, validity })
}
