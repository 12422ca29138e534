// What the rows of reports say of bills.
import { readHandWritten } from '@velmora/contract/cars/orders'
import { CardSaleKind } from '@velmora/contract/codes'
import { fullName } from '@velmora/contract/items/products'
import type { ConsumptionRecord } from '@velmora/contract/sales/records'

/** Whose bill it was. */
export const customerText = ({ user }: Pick<ConsumptionRecord, 'user'>) => `${user.name} ${user.mobile}`.trim()

/** "洗发水 500ml x2 、护发素 x1" */
export const itemsText = ({ product, car_order }: Pick<ConsumptionRecord, 'product'> & Partial<Pick<ConsumptionRecord, 'car_order'>>) =>
  [
    ...product.map(({ product, use_number }) => `${fullName(product)} x${use_number}`),
    ...readHandWritten(car_order?.custom).map(({ name }) => `${name} x1`),
  ].join(' 、')

/** The card that was sold, or what was topped up. */
export function cardSaleText({ card, money, real_give, open_type }: ConsumptionRecord): string {
  if (!card) return ''
  const { name, type_name } = card.card
  if (name === '储值卡') return `快速充值 ${money}元 实到金额 ${real_give}元`
  return type_name === '次卡' && open_type === CardSaleKind.counts ? `快速充次 ${money}元` : name
}
