import account from './account/calls'
import categories from './items/categories'
import labels from './items/labels'
import products from './items/products'
import units from './items/units'
import members from './members/calls'
import { expirePoints } from './members/expiry'
import { remind } from './members/warnings'
import type { Handlers } from './platform/calls'
import type { Job } from './platform/schedule'
import { tidy } from './platform/tidy'
import { returnCharges } from './sales/charge'
import payment from './sales/payment'
import quotes from './sales/quotes'
import positions from './staff/jobs'
import earnings from './staff/preview'
import staff from './staff/staff'

/** Every area's calls. */
export const handlers: Handlers = {
  ...account,
  ...categories,
  ...labels,
  ...products,
  ...units,
  ...members,
  ...payment,
  ...quotes,
  ...positions,
  ...staff,
  ...earnings,
}

/** Whatever areas do by the clock. */
export const jobs: Job[] = [tidy, returnCharges, expirePoints, remind]
