import type { CardType } from '@velmora/contract/cards/types'
import { PaymentMethodId, type CardSaleKind } from '@velmora/contract/codes'
import { expect, test } from 'vitest'
import { cardReceipt } from './receipt'
import { newSaleForms, type SaleForms } from './saleForms'

const item = (name: string, number: number, number_type = 1) => ({ number, number_type, product: { name } })
const card = (type: number, extra: object) =>
  ({ type, name: '年卡', price: '100.00', usable: '0.00', products: [], ...extra }) as unknown as CardType
const gift = { id: 1, name: '护手霜', image: '', price: '39.00', number: 2 }

function receipt(mode: CardSaleKind, sold?: CardType, fill: (forms: SaleForms) => unknown = () => {}) {
  const forms = newSaleForms('2027-01-01 09:00:00')
  fill(forms)
  const { money, send_money, dataTimePro, duration, additional } = cardReceipt({
    mode,
    forms,
    card: sold,
    member: { name: '王芳' },
    payment_method: [],
    use_balance: 0 as const,
  })
  return [money, send_money, dataTimePro, duration, additional].map(text => text ?? '').join(' | ')
}

// oxfmt-ignore
test.each<[string, string, string]>([
  ['counts',       receipt(1, card(1, { products: [item('理发', 3), item('洗头', 1)] })), '100元(年卡) |  | 包含项目:理发x3,洗头x1 |  | '],
  ['a while',      receipt(1, card(3, { duration: 2, duration_unit: 2, products: [item('理发', 0, 2)] })), '100元(年卡) |  | 包含项目:理发x无限次 | 时长:2月 | '],
  ['stored value', receipt(1, card(2, { usable: '120.50' }), forms => (forms.info.additional = [gift])), '100元(年卡) | 20.5 |  |  | 赠送项目:护手霜x2'],
  ['any counts',   receipt(1, card(7, { number: 8 })), '100元(年卡) |  |  |  | '],
  ['a box',        receipt(1, card(5, { products: [item('套盒', 8)] })), '100元(年卡) |  | 包含服务:8次服务 |  | '],
  ['a grade',      receipt(1, card(6, { duration_type: 1 })), '100元(年卡) |  | 权益时效:永久权益 |  | '],
  ['a top-up',     receipt(3, undefined, forms => Object.assign(forms.FollowCard, { money: '500', send_money: '50' })), '500元 | 50 |  |  | '],
  ['more counts',  receipt(2, undefined, forms => Object.assign(forms.FollowCardOne, { money: '90', product: [gift] })), '90元 |  |  |  | 包含项目:护手霜x2'],
])('the receipt of %s', (_, said, text) => {
  expect(said).toBe(text)
})

test('what stays owed was not paid', () => {
  const forms = newSaleForms('')
  Object.assign(forms.FollowCard, { money: '1000', real_collect: '1000' })
  const payment_method = [
    { id: PaymentMethodId.arrears, money: '300' },
    { id: PaymentMethodId.cash, money: '700' },
  ]
  expect(cardReceipt({ mode: 3, forms, member: {}, payment_method, use_balance: 0 }).real_collect).toBe('700.00')
})
