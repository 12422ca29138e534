import { expect, test } from 'vitest'
import { handlers } from './areas'

const own = 'concerns nobody but the account itself'
const inside = 'asks for the right that belongs to what was sent'
const counter = 'is for everybody at the counter'

/** The writing calls that name no right, and why. */
const free: Record<string, string> = {
  '/bind/mobile': own,
  '/check/verification': own,
  '/checkPassword': own,
  '/edit/mobile': own,
  '/edit/password': own,
  '/login/out': own,
  '/news/info': own,
  '/resetBadge': own,
  '/setJPushId': own,

  '/edit/profile': inside,
  '/industry/update': inside,
  '/log/refund': inside,
  '/product/post': inside,
  '/staff/post': inside,
  '/subscribe/post': inside,
  '/subscribe/status': inside,
  '/users/adjust': inside,
  '/users/post': inside,
  '/users/warning/clear': inside,
  // But for the switch that makes a payment method necessary.
  '/setting/post': inside,

  '/column_sort': counter,
  '/merchant/setConfig': counter,
  '/stash/form': counter,
  '/suggestion/post': counter,
  '/users/checkPassword': counter,
  '/users/coupon/used': counter,
  '/users/restore': counter,
  '/users/track/del': counter,
  '/users/track/post': counter,
  '/users/warning/clearAll': counter,
  // Renaming a field needs one.
  '/users/field/post/one': counter,

  '/charge/form': 'whoever orders it pays for it',
  '/payment/scanPay': 'the bill that it pays has a right; without a bill the customer gets his money back',
  '/payment/status': 'belongs to the charge',
  '/users/card/suspend': 'the card is worth nothing while its days stand still',
  '/users/product/del': 'takes off only what is used up',
}

test('whoever changes something needs a right, or there is a reason why not', () => {
  const unguarded = Object.entries(handlers).flatMap(([path, { writes, right, admin, open }]) =>
    writes && !right && !admin && !open ? path : [],
  )
  expect(unguarded.toSorted()).toEqual(Object.keys(free).toSorted())
})
