import { ProductKind } from '@velmora/contract/codes'
import type { Right } from '@velmora/contract/rights'
import type { PagePath } from '@/platform/pages'
import { may } from '@/platform/permission'
import { open, type Params } from '@/platform/stack'

const item = '/pages/tabbar/home/additem/additem'
const screens = {
  item: [item, 'addProduct'],
  service: [item, 'addProduct', { itens: ProductKind.service }],
  bookable: ['/pages/tabbar/home/BookingManagement/addService', 'reservationProduct'],
  bookableStaff: ['/pages/tabbar/home/BookingManagement/Employees', 'reservationStaff'],
  card: ['/pages/tabbar/home/Fourfunctionsofhomepage/NewCard/NewCard', 'cardSetting'],
  coupon: ['/pages/tabbar/home/Marketingfission/coupons/addCoupus', 'coupon'],
  member: ['/pages/tabbar/home/Fourfunctionsofhomepage/handleCardMember', undefined, { addUser: 1, add: 1 }],
  staff: ['/pages/tabbar/home/CardItem/Selectemployee/addemploysee', 'addStuff'],
  job: ['/pages/tabbar/home/CardItem/Station/addstation', 'jobSetting', { type: 1 }],
} satisfies Record<string, [PagePath, Right?, Params?]>

/** Opens the screen that adds what a list of others lacks; nothing for those who may not. */
export function toAdd(what: keyof typeof screens): (() => void) | undefined {
  const [path, right, params]: [PagePath, Right?, Params?] = screens[what]
  return !right || may(right) ? () => void open(path, params) : undefined
}
